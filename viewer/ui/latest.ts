export interface Latest<Question> {
  ask(question: Question): void
  /** No answer comes any more; the next question is asked at once. */
  cancel(): void
}

/**
 * Asks one question at a time. A newer one waits until the older is answered, and then only its own answer counts.
 * `find` calls `answered` once, without an answer when there is none.
 */
export function latest<Question, Answer>(
  find: (question: Question, answered: (answer?: Answer) => void) => void,
  take: (answer: Answer | undefined, question: Question) => void,
): Latest<Question> {
  /** Stands for the question on its way; an answer to another one is too late. */
  let asked: symbol | null = null
  let waiting: { question: Question } | null = null

  function ask(question: Question): void {
    if (asked) {
      waiting = { question }
      return
    }
    const own = Symbol()
    asked = own
    find(question, (answer) => {
      if (asked !== own) return
      asked = null
      const next = waiting
      waiting = null
      if (next) ask(next.question)
      else take(answer, question)
    })
  }

  return {
    ask,
    cancel() {
      asked = waiting = null
    },
  }
}
