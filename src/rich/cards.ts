import { lazy } from 'react'

/** The cards of replies and viewers, each loaded when the first of its kind is shown. */
export const MindMapView = lazy(async () => ({
  default: (await import('./mindmap/MindMapView')).MindMapView,
}))
export const HtmlPageCard = lazy(async () => ({
  default: (await import('./page/HtmlPageCard')).HtmlPageCard,
}))
export const GeometryCard = lazy(async () => ({
  default: (await import('./geometry/GeometryCard')).GeometryCard,
}))
