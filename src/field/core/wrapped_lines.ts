/** Breaks lines that are too wide, between any two characters. */
export function wrapLines(text: string, widest: number, widthOf: (line: string) => number): string[] {
  const lines: string[] = []
  for (const given of text.split('\n')) {
    let line = ''
    for (const character of given) {
      if (line !== '' && widthOf(line + character) > widest) {
        lines.push(line)
        line = ''
      }
      line += character
    }
    lines.push(line)
  }
  return lines
}
