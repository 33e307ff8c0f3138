export interface ScriptedAnswer {
  readonly status?: number;
  /** Without it the answer has no body. */
  readonly json?: unknown;
  /** The connection breaks in place of an answer. */
  readonly hangsUp?: true;
}

/** What the services have in common that take a key and do each job while one waits. */
export interface ServiceOptions {
  readonly apiKey?: string;
  readonly answers?: readonly ScriptedAnswer[];
}

/** What a service says to its next jobs, in order. Afterwards it does them. */
export class ScriptedAnswers {
  readonly #left: ScriptedAnswer[];

  constructor(answers: readonly ScriptedAnswer[] = []) {
    this.#left = [...answers];
  }

  next(): Response | undefined {
    const answer = this.#left.shift();
    if (answer?.hangsUp) throw new Error("The service hangs up.");
    if (!answer) return undefined;
    const { json, status = 200 } = answer;
    return json === undefined ? new Response(null, { status }) : Response.json(json, { status });
  }
}

/** The first name that isn't among those known, given as words. */
export function unknownField(fields: Iterable<string>, known: string): string | undefined {
  const names = new Set(known.split(" "));
  return [...fields].find((name) => !names.has(name));
}
