const KEEP_LOG_LINES = 200;

/** The newest lines that each connector logged. They outlive the connector's changes. */
export class LogBook {
  readonly #lines = new Map<string, string[]>();

  add(name: string, text: string, at: number): void {
    const lines = this.#lines.get(name) ?? [];
    this.#lines.set(name, lines);
    lines.push(`${new Date(at).toISOString().slice(11, 19)} ${text}`);
    if (lines.length > KEEP_LOG_LINES) lines.shift();
  }

  of(name: string): string[] {
    return [...(this.#lines.get(name) ?? [])];
  }
}
