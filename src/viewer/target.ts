/** What a viewer shows in large. */
export type ViewerTarget =
  | { kind: 'image'; src: string; alt?: string }
  | {
      kind: 'mindmap'
      code: string
      fileBase?: string
      /** The numbers stand in the text already. */
      noSeq?: boolean
      assignmentResolver?: (topic: string) => string | undefined
      onOpenAssignment?: (id: string) => void
    }
  | { kind: 'geogebra'; code: string }
  | {
      kind: 'html'
      code: string
      fileBase?: string
      /** What it is called where it came from. */
      title?: string
    }
