/**
 * Answers a question once for all steps of a pass over the model: nothing that is asked about changes during one, unless another
 * `subject` takes its place. Outside of a pass the question is answered each time.
 */
export function oncePerPass<Subject extends object, Answer>(
  passNow: () => object | null,
  subjectNow: () => Subject,
  find: (subject: Subject) => Answer,
): () => Answer {
  const answers = new WeakMap<object, { readonly subject: Subject; readonly answer: Answer }>()
  return () => {
    const pass = passNow()
    const subject = subjectNow()
    const known = pass && answers.get(pass)
    if (known && known.subject === subject) return known.answer
    const answer = find(subject)
    if (pass) answers.set(pass, { subject, answer })
    return answer
  }
}
