/** What had to change in a request, told to the model that made it. */
export class FitNotes {
  readonly sentences: string[] = [];

  add(sentence: string): void {
    this.sentences.push(sentence);
  }

  /** The wish, if it can be met. One that can't gets the note, unless there was none. */
  keep<Wish>(wish: Wish | undefined, can: boolean | undefined, note: string): Wish | undefined {
    if (wish === undefined || wish === "") return undefined;
    if (can) return wish;
    this.add(note);
    return undefined;
  }
}
