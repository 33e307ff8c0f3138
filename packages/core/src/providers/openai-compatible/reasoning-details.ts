import { isRecord, num, str } from "../../loose-values.ts";

type Detail = Readonly<Record<string, unknown>>;

/** Fields that arrive in pieces. All others come whole. */
const STREAMED = ["text", "summary", "data"] as const;

/** The details of a reply's reasoning, which some services want back as they were. */
export class ReasoningDetails {
  readonly #details = new Map<number, Detail>();
  #length = 0;

  add(fragment: unknown): void {
    if (!isRecord(fragment)) return;
    const place = num(fragment.index) ?? this.#length;
    const before = this.#details.get(place) ?? {};
    const joined: Record<string, unknown> = { ...before, ...fragment };
    for (const field of STREAMED) {
      const start = str(before[field]);
      const more = str(fragment[field]);
      if (start !== undefined && more !== undefined) joined[field] = start + more;
    }
    this.#details.set(place, joined);
    this.#length = Math.max(this.#length, place + 1);
  }

  inOrder(): Detail[] {
    return [...this.#details].sort(([a], [b]) => a - b).map(([, detail]) => detail);
  }
}

/** What people may read of a fragment. */
export function detailText(fragment: unknown): string {
  if (!isRecord(fragment)) return "";
  return str(fragment.text) ?? str(fragment.summary) ?? "";
}
