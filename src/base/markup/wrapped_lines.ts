/** What stays together on a line: a word, a number, a panel's name. Chinese breaks between any two characters. */
const wordAtEnd = /[!-~\u00c0-\u024f]+$/
/** Stands behind a character, never at the start of a line. */
const closingMark = /[，。、；：？！）》」”’]/

/** In letter heights; longer lines are tiring to read. */
const longestLine = 26

/** Chinese characters are as wide as they are high, others about half that. */
const widthInLetters = (line: string) =>
  [...line].reduce((width, letter) => width + (letter > '\u00ff' ? 1 : 0.6), 0)

/** For notes on the screen; `room` is counted in letter heights. */
export const readableLines = (text: string, room = longestLine) =>
  wrapLines(text, Math.min(longestLine, room), widthInLetters)

/** Breaks lines that are too wide, and a word only when it is wider than a line. */
export function wrapLines(text: string, widest: number, widthOf: (line: string) => number): string[] {
  const lines: string[] = []
  for (const given of text.split('\n')) {
    let line = ''
    for (const character of given) {
      if (line !== '' && widthOf(line + character) > widest) {
        const bound = boundTo(character, line)
        const rest = bound === line ? '' : bound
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

/** The end of the line that must not be parted from the next character. */
function boundTo(character: string, line: string): string {
  if (closingMark.test(character)) return [...line].at(-1)!
  return wordAtEnd.test(character) ? (wordAtEnd.exec(line)?.[0] ?? '') : ''
}
