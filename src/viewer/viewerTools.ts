import type { ReactNode } from 'react'
import { create } from 'zustand'

/** What an open board adds to the tools of the page or map that is looked at in large, such as reading it aloud. */
export const useViewerTools = create<{ lead: ReactNode }>(() => ({ lead: null }))
export const setViewerTools = (lead: ReactNode) => useViewerTools.setState({ lead })
