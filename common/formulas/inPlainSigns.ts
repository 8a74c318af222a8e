interface PlainFormula {
  /** Empty when no line can hold it. A blank that was asked for doesn't break; any other one means nothing. */
  text: string
  /** Everybody would type it so, and whoever reads it there reads the same formula. */
  isCommon: boolean
}

type Say = (...parts: string[]) => string
/** What is said for a fraction, a power and the like, by the name of its command. */
type SaidParts = Readonly<Record<string, Say> & Record<'frac' | 'sqrt' | 'power', Say>>

/**
 * A formula in one line of plain signs: 2又1/2, √9, ∠A=90°. For whoever listens, the parts that `said` names stand in
 * that line as they are said.
 */
export function inPlainSigns(tex: string, said?: SaidParts): PlainFormula {
  /** No formula of a school book is so long. */
  const LONGEST = 1000
  const GAP = '\u00a0'
  /** Names of commands, each with its sign behind it. */
  const signs = (table: string) =>
    new Map(table.split(' ').map((entry) => [entry.slice(0, -1), entry.slice(-1)]))
  const COMMON = signs(
    '%% ## && piπ times× cdot· approx≈ sim~ circ° div÷ pm± le≤ leq≤ leqslant≤ ge≥ geq≥ geqslant≥ ne≠ neq≠ lt< gt> ' +
      'angle∠ triangle△ parallel∥ perp⊥ cong≌ because∵ therefore∴ square□ dots… ldots… cdots…',
  )
  const UNCOMMON = signs(
    'mp∓ equiv≡ propto∝ odot⊙ Box□ bigcirc○ infty∞ mid| vert| lvert| rvert| {{ }} __ $$ \\， in∈ notin∉ ' +
      'subset⊂ subseteq⊆ subsetneqq⫋ cup∪ cap∩ emptyset∅ varnothing∅ complement∁ forall∀ exists∃ to→ rightarrow→ ' +
      'longrightarrow→ leftarrow← leftrightarrow↔ rightleftharpoons⇌ int∫ prod∏ partial∂ Rightarrow⇒ implies⇒ ' +
      'Leftrightarrow⇔ iff⇔ uparrow↑ downarrow↓ frown⌒ sum∑ degree° prime′ alphaα betaβ gammaγ deltaδ DeltaΔ ' +
      'epsilonε varepsilonε etaη thetaθ lambdaλ muμ nuν rhoρ sigmaσ tauτ phiφ varphiφ omegaω OmegaΩ',
  )
  /** They go with the sign before them. */
  const MARKS = signs('dot\u0307 bar\u0304 not\u0338')
  const RAISED = signs('0⁰ 1¹ 2² 3³ 4⁴ 5⁵ 6⁶ 7⁷ 8⁸ 9⁹ +⁺ -⁻ nⁿ')

  const tokens = tex.match(/(?:\\?_){2,}|\\(?:[A-Za-z]+|[^])|\s+|\d+|[^]/g) ?? []
  let next = 0
  let blank = ' '
  let hasColumns = false
  let isKnown = true
  let isCommon = true
  const uncommon = (text: string) => {
    isCommon = false
    return text
  }
  const unknown = () => {
    isKnown = false
    return ' '
  }
  const inBrackets = (text: string, isOne: RegExp) => (isOne.test(text) ? text : `(${text})`)

  interface Piece {
    text: string
    /** It has no end of its own: what stands right beside it would belong to it. */
    open?: 'fraction' | 'root'
    /** A fraction that a whole number may stand before: 2又1/2 */
    isProper?: boolean
  }

  const joined = (pieces: readonly Piece[]): string => {
    let line = ''
    pieces.forEach(({ text, open, isProper }, at) => {
      if (!open) return void (line += text)
      const rest = pieces.slice(at + 1).map((piece) => piece.text)
      const after = rest.join('').replace(/^ +/, '')
      if (open === 'root') return void (line += /^[\w.²³π^₀-₉]/.test(after) ? uncommon(`(${text})`) : text)
      const before = line.replace(/ +$/, '')
      const [, earlier = '', whole] = /^([^]*?)(\d+)$/.exec(before) ?? []
      const isMixed = whole && isProper && !/[\w.)\]}^²³√π/]$/.test(earlier)
      const value = isMixed ? `${whole}又${text}` : text
      if (isMixed) line = earlier
      const isAlone = !/^[\w([{^²³√°'!/₀-₉Α-ω∠△]/.test(after) && (isMixed || !/[\w.)\]}²³√π°/]$/.test(before))
      if (!isAlone) isCommon = false
      // 2÷3/4 would be another one.
      const isDivisor = before.endsWith('÷') && !isMixed && !said
      line += isAlone && !isDivisor ? value : `(${value})`
    })
    return line
  }

  const line = (end?: string): string => {
    const pieces: Piece[] = []
    while (next < tokens.length && tokens[next] !== end) pieces.push(piece(tokens[next++]!))
    next++
    return joined(pieces)
  }

  const piece = (token: string): Piece => {
    if (/^\s/.test(token)) return { text: blank === ' ' && /^[\^_]$/.test(tokens[next] ?? '') ? '' : blank }
    // 24~\mathrm{cm} has a blank, but neither 3~5 nor △ABC~△DEF.
    if (token === '~' && /^[\\A-Za-z\p{Script=Han}]/u.test(tokens[next] ?? '')) return { text: GAP }
    if (token === '{') return { text: uncommon(line('}')) }
    if (token === '}') return { text: unknown() }
    if (token === '^') return { text: raised() }
    if (token === '_') return { text: lowered() }
    if (token === '&' && hasColumns) return { text: '' }
    if (/^\\?_./.test(token)) return { text: token.replaceAll('\\', '') }
    if (/^\\[dtc]?frac$/.test(token)) return fraction()
    if (token === '\\sqrt') return root()
    return { text: token.startsWith('\\') ? command(token.slice(1)) : token }
  }

  /** What a command is about: a group or the next sign, and of \frac12 each digit. */
  const part = (): string => {
    while (/^\s/.test(tokens[next] ?? '')) next++
    const token = tokens[next] ?? ''
    if (/^\d\d/.test(token)) {
      tokens[next] = token.slice(1)
      return token.charAt(0)
    }
    next++
    return token === '{' ? line('}') : piece(token).text
  }
  const option = () => (tokens[next] === '[' ? (next++, uncommon(line(']'))) : '')
  const closed = () => part().replaceAll(' ', '')
  const words = (): string => {
    blank = GAP
    const text = part()
    blank = ' '
    // Upright letters behind a number are its unit.
    return said && /^[a-z]/.test(text) ? GAP + text : text
  }

  /** What was raised or lowered; 10^23, 10^-3 and the upright Fe^3+ are meant whole. */
  const script = (): string => {
    const [sign = '', after = ''] = tokens.slice(next, next + 2)
    // Any number of them would call each other: ^^^^
    if (sign === '^') return ''
    const isPair =
      /^[-−](?:\d+|[a-z])$/.test(sign + after) || (blank === GAP && /^\d[-+]$/.test(sign + after))
    if (!isPair && !/^\d/.test(sign)) return closed()
    next += isPair ? 2 : 1
    return isPair ? sign + after : sign
  }
  const raised = (): string => {
    // The gas that escapes
    if (blank === GAP && !/^[^\s}]/.test(tokens[next] ?? '')) return uncommon('↑')
    const above = script()
    if (/^(?:[23]|[°′']+)$/.test(above)) return RAISED.get(above) ?? above
    // The charge of an ion
    if (/^\d?[-+]$/.test(above)) return uncommon(above.replace(/./g, (sign) => RAISED.get(sign)!))
    if (!above) return unknown()
    if (said) return said.power(above)
    return uncommon(`^${inBrackets(above, /^(?:[-−]?(?:\d+|\p{L})|[^]|\([^()]*\))$/u)}`)
  }
  const lowered = (): string => {
    const below = uncommon(script())
    if (/^\d+$/.test(below)) return below.replace(/\d/g, (digit) => '₀₁₂₃₄₅₆₇₈₉'[Number(digit)]!)
    return /^[A-Za-z]/.test(below) ? `_${inBrackets(below, /^\w+$/)}` : below || unknown()
  }

  const fraction = (): Piece => {
    const [above, below] = [closed(), closed()]
    if (!above || !below) return { text: above + unknown() }
    if (![above, below].every((text) => /^(?:[\d.]+|[a-z]|_+)$/.test(text))) isCommon = false
    const top = inBrackets(above, /^-?(?:[^-+±=/()]|\([^()]*\))*$/)
    const bottom = inBrackets(below, /^(?:√?[\d.]+|_+|√?\p{L}?[\p{Script=Han}₀-₉²³]*|\([^()]*\))$/u)
    const isProper = /^\d+$/.test(above + below) && Number(above) < Number(below)
    return { text: said ? said.frac(above, below) : `${top}/${bottom}`, open: 'fraction', isProper }
  }
  const root = (): Piece => {
    const index = option()
    const of = closed() || unknown()
    if (said) return { text: said.sqrt(of, index), open: 'root' }
    const degree = index && (RAISED.get(index) ?? unknown())
    if (!/^(?:[\d.]+|[a-z])$/.test(of)) isCommon = false
    return { text: `${degree}√${inBrackets(of, /^(?:[\d.]+|\p{L})$/u)}`, open: 'root' }
  }

  const command = (name: string): string => {
    // It only ends the name.
    const isClose = blank === GAP || /^[^\s^]/.test(tokens[next - 2] ?? '')
    const isEnd =
      /^(?:pi|sim|pm|angle|triangle|because|therefore)$/.test(name) || (isClose && /^[a-z]/i.test(name))
    if (isEnd && /^\s/.test(tokens[next] ?? '')) next++
    if (COMMON.has(name)) return COMMON.get(name)!
    if (/^(?:[ ,;:]|q?quad)$/.test(name)) return GAP
    if (/^(?:text|textrm|mathrm)$/.test(name)) return words()
    if (name === 'hspace') return part() && GAP
    if (name === 'underline') {
      const text = part()
      return /^[\s~]*$/.test(text) ? '____' : uncommon(text)
    }
    if (name === 'ce') {
      const species = words()
        .replace(/-+>/g, '→')
        .replace('<=>', '⇌')
        .replace(/(?<=[A-Za-z\d)])[-+](?=\u00a0|$)/g, (sign) => RAISED.get(sign)!)
        .replace(/\u00a0v(?=\u00a0|$)/g, '\u00a0↓')
      return /^[\w()+=\u00a0]*$/.test(species) ? species : uncommon(species)
    }
    if (/^(?:left|right|[bB]igg?[lr]?|displaystyle|limits|rm|bf|!)$/.test(name)) {
      if (tokens[next] === '.') next++
      return ''
    }
    isCommon = false
    if (said?.[name]) return said[name](part())
    // A system of equations needs no brace in front of its lines.
    if (name === '{' && tokens[next] === '\\begin') return ''
    if (UNCOMMON.has(name)) return UNCOMMON.get(name)!
    if (/^(?:a?(?:sin|cos|tan)|arc(?:sin|cos|tan)|cot|log|ln|lg|lim|max|min)$/.test(name))
      return said ? GAP + name + GAP : name
    if (/^(?:begin|end)$/.test(name)) {
      hasColumns = name === 'begin'
      if (part() === 'array' && hasColumns) part()
      return ''
    }
    if (name === 'xrightarrow' || name === 'xlongequal') {
      const below = option()
      return `—${part()}${below}→`
    }
    if (name === 'overset' || name === 'stackrel') {
      const [above, sign] = [part(), part()]
      return above && sign.includes('=') ? `—${above}→` : sign
    }
    if (/color$/.test(name)) return part() && part()
    if (name === 'boxed') return part() || '□'
    if (MARKS.has(name)) return `${part()}${MARKS.get(name)}`.normalize('NFC')
    return /^(?:math|text|boldsymbol|mbox|operatorname|vec|hat|over(?:line|right|left)|wide)/.test(name)
      ? words()
      : unknown()
  }

  const text = tex.length > LONGEST && !said ? unknown() : line()
  return isKnown || said ? { text, isCommon } : { text: '', isCommon: false }
}
