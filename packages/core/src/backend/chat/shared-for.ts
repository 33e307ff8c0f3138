/**
 * Answers of one question are shared for a moment: a turn asks several times in a row, and each answer
 * reads many files. A failure is for those who waited for it alone.
 */
export function sharedFor<Subject, Answer>(
  ms: number,
  keyOf: (subject: Subject) => string,
  ask: (subject: Subject) => Promise<Answer>,
): (subject: Subject) => Promise<Answer> {
  const answers = new Map<string, Promise<Answer>>();
  return (subject) => {
    const key = keyOf(subject);
    const known = answers.get(key);
    if (known) return known;
    const answer = ask(subject);
    answers.set(key, answer);
    const forget = () => {
      if (answers.get(key) === answer) answers.delete(key);
    };
    answer.then(() => setTimeout(forget, ms).unref(), forget);
    return answer;
  };
}
