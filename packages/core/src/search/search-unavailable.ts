/** Why nothing can be searched now. */
export class SearchUnavailable extends Error {
  override readonly name = "SearchUnavailable";
  readonly kind: "offline" | "limited" | "failed";
  /** When the search engines should answer again. */
  readonly retryAt: number | undefined;

  constructor(kind: SearchUnavailable["kind"], message: string, retryAt?: number) {
    super(message);
    this.kind = kind;
    this.retryAt = retryAt;
  }
}
