import { escapeHtml } from '../../common/text/escapeHtml'

/**
 * Puts a title on top of a knowledge-list page. It never comes from the model, so that printing and reading aloud see
 * one title; the attribute makes the page's document take the style of knowledge lists.
 */
export function withPreviewTitle(page: string | null | undefined, title: string, subtitle = ''): string {
  const [main, sub] = [title, subtitle].map((text) => escapeHtml(text.trim()))
  if (!page || !main) return page ?? ''
  const below = sub && `<div class="kb-title-sub">${sub}</div>`
  const block = `<div class="kb-title" data-kb-brief-src="1"><div class="kb-title-main">${main}</div>${below}</div>`
  const body = /<body(?:\s(?:(?!<body)[^>])*)?>/i.exec(page)
  const at = body ? body.index + body[0].length : 0
  return page.slice(0, at) + block + page.slice(at)
}
