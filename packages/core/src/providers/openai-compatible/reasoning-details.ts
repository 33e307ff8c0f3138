import { isRecord, str } from "../../loose-values.ts";

type Detail = Readonly<Record<string, unknown>>;

/** Fields that arrive in pieces. All others come whole. */
const STREAMED = ["text", "summary"] as const;

/** The details of a reply's reasoning, which some services want back as they were. */
export class ReasoningDetails {
  readonly #details: Detail[] = [];

  add(fragment: unknown): void {
    if (!isRecord(fragment)) return;
    const before = this.#details.at(-1);
    if (!before || !goesOn(before, fragment)) {
      this.#details.push(fragment);
      return;
    }
    const joined: Record<string, unknown> = { ...before, ...fragment };
    for (const field of STREAMED) {
      const start = str(before[field]);
      const more = str(fragment[field]);
      if (start !== undefined && more !== undefined) joined[field] = start + more;
    }
    this.#details.splice(-1, 1, joined);
  }

  inOrder(): readonly Detail[] {
    return this.#details;
  }
}

/** What is encrypted comes whole, and several such details may share an index. */
const goesOn = (before: Detail, { type, index }: Detail) =>
  before.type === type && before.index === index && type !== "reasoning.encrypted";

/** What people may read of a fragment. */
export function detailText(fragment: unknown): string {
  if (!isRecord(fragment)) return "";
  return str(fragment.text) ?? str(fragment.summary) ?? "";
}
