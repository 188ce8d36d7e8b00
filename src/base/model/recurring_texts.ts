const mostKept = 2000

/**
 * Layers, keys and the names of parts recur in tens of thousands of objects: what was worked out for a text is kept for the next
 * one like it.
 */
export function forRecurringTexts<Answer>(workOut: (text: string) => Answer): (text: string) => Answer {
  const known = new Map<string, Answer>()
  return (text) => {
    let answer = known.get(text)
    if (answer === undefined) {
      answer = workOut(text)
      if (known.size >= mostKept) known.clear()
      known.set(text, answer)
    }
    return answer
  }
}
