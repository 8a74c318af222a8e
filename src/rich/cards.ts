import { late } from '../ui/late'

/** The cards of replies and viewers, each loaded when the first of its kind is shown. */
export const MindMapView = late(async () => (await import('./mindmap/MindMapView')).MindMapView)
export const HtmlPageCard = late(async () => (await import('./page/HtmlPageCard')).HtmlPageCard)
export const GeometryCard = late(async () => (await import('./geometry/GeometryCard')).GeometryCard)
