import { escapeTags } from "@velmora/protocol/tags";
import type { Note, NoteState } from "./note-state.ts";
import { renderNote, type TemplateOverrides, type TemplateVars } from "./template.ts";

/** A turn's note while it is put together. */
export class NoteDraft {
  readonly prior: NoteState;
  readonly #tools: readonly string[];
  readonly #overrides: TemplateOverrides;
  readonly #texts: string[] = [];
  readonly #state: Record<string, string> = {};

  constructor(prior: NoteState, tools: readonly string[], overrides: TemplateOverrides) {
    this.prior = prior;
    this.#tools = tools;
    this.#overrides = overrides;
  }

  /** The values come from outside: none of them can close the tag around the note. */
  note(name: string, values: TemplateVars = {}): void {
    const escaped = Object.entries(values).map(([key, value]) => [key, escapeTags(value)]);
    const vars: TemplateVars = Object.fromEntries(escaped);
    this.#texts.push(renderNote(`notes/${name}`, vars, this.#overrides, this.#tools));
  }

  /** Remembers a fact that the model knows from now on. */
  record(key: string, value: string): void {
    if (this.prior[key] !== value) this.set(key, value);
  }

  set(key: string, value: string): void {
    this.#state[key] = value;
  }

  add(note: Note | null): void {
    if (!note) return;
    this.#texts.push(note.text);
    Object.assign(this.#state, note.state);
  }

  finish(): Note | null {
    if (this.#texts.length === 0 && Object.keys(this.#state).length === 0) return null;
    return { text: this.#texts.join("\n\n"), state: this.#state };
  }
}
