/** What stays together on a line: a word, a number, a panel's name. Chinese breaks between any two characters. */
const wordAtEnd = /[!-~\u00c0-\u024f]+$/

/** Breaks lines that are too wide, and a word only when it is wider than a line. */
export function wrapLines(text: string, widest: number, widthOf: (line: string) => number): string[] {
  const lines: string[] = []
  for (const given of text.split('\n')) {
    let line = ''
    for (const character of given) {
      if (line !== '' && widthOf(line + character) > widest) {
        const word = wordAtEnd.test(character) ? (wordAtEnd.exec(line)?.[0] ?? '') : ''
        const rest = word === line ? '' : word
        lines.push(line.slice(0, line.length - rest.length).trimEnd())
        line = rest
        if (character === ' ') continue
      }
      line += character
    }
    lines.push(line)
  }
  return lines
}
