import { memo, useMemo } from 'react'
import Markdown, { defaultUrlTransform, type Components, type Options } from 'react-markdown'
import remarkBreaks from 'remark-breaks'
import remarkGfm from 'remark-gfm'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import { restoreSigns } from './restoreSigns'
import { Formula, Held } from './Formula'
import { autoWrapLatex } from '../formulas/math'
import { keepFormulas, placeFormulas } from './markdownMath'
import { markdownParts } from './markdownParts'
import { isBeyondMarkdown } from './plainEnough'
import styles from './MarkdownBody.module.css'

const remarkPlugins: Options['remarkPlugins'] = [
  [remarkGfm, { singleTilde: false }],
  restoreSigns,
  remarkBreaks,
]

/**
 * Pictures of the application itself, and those that stand in the text whole. A few lines of a vector picture can be a
 * million shapes, which the window would draw for ever.
 */
const OWN_PICTURE = /^(?:appimg:|appfile:|data:image\/(?!svg))/i

const urlTransform = (url: string) => (OWN_PICTURE.test(url) ? url : defaultUrlTransform(url))

const Link = ({ href, children }: { href?: string; children?: React.ReactNode }) => (
  <a href={href} target="_blank" rel="noreferrer noopener">
    {children}
  </a>
)

const components: Components = {
  // The only spans of a text are its formulas, and those that hold one beside its signs.
  span: ({ title, hidden, children }) =>
    title === undefined ? <Held>{children}</Held> : <Formula tex={title} display={!!hidden} />,
  a: ({ href, children }) => <Link href={href}>{children}</Link>,
  // A picture from the web would tell its server that the text was opened, so it waits for a click.
  img: ({ src, alt }) => {
    if (typeof src !== 'string' || !src) return alt || '图片'
    return OWN_PICTURE.test(src) ? <img src={src} alt={alt} /> : <Link href={src}>{alt || '图片'}</Link>
  },
  table: ({ children }) => (
    <div className={styles.table}>
      <table>{children}</table>
    </div>
  ),
}

/** A text as it was written. */
export const PlainText = ({ text }: { text: string }) => <p className={styles.plain}>{text.trim()}</p>

const Parsed = ({ text }: { text: string }) => {
  const { source, formulas } = useMemo(() => keepFormulas(autoWrapLatex(text)), [text])
  return (
    <Markdown
      remarkPlugins={remarkPlugins}
      rehypePlugins={[placeFormulas(formulas)]}
      components={components}
      urlTransform={urlTransform}
    >
      {source}
    </Markdown>
  )
}

/** One that can't be shown as Markdown is shown as text, and takes nothing else with it. */
const Part = memo(function Part({ text }: { text: string }) {
  const plain = <PlainText text={text} />
  if (isBeyondMarkdown(text)) return plain
  return (
    <ErrorBoundary where="Markdown" fallback={() => plain}>
      <Parsed text={text} />
    </ErrorBoundary>
  )
})

/** Markdown with tables, line breaks as written and formulas. HTML in it is shown as text. */
export const MarkdownBody = memo(function MarkdownBody({ text }: { text: string }) {
  const parts = useMemo(() => markdownParts(text), [text])
  return (
    <div className={styles.body}>
      {parts.map((part, index) => (
        <Part key={index} text={part} />
      ))}
    </div>
  )
})

export const CodeBlock = memo(function CodeBlock({ code }: { code: string }) {
  return (
    <div className={styles.body}>
      <pre>
        <code>{`${code}\n`}</code>
      </pre>
    </div>
  )
})
