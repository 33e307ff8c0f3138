import { createContext, Script } from "node:vm";

const script = new Script("work()");

/**
 * Ends work that takes too long, by an error. For what strangers can make endless, such as checks
 * with their regular expressions: everybody's requests wait while it runs.
 */
export function runBriefly<Result>(work: () => Result, mostMs: number): Result {
  return script.runInContext(createContext({ work }), { timeout: mostMs });
}
