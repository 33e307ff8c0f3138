/*
 * Runs the detection against a fake fetch that knows a few addresses and refuses the rest, so no
 * real port is touched. The tests cover servers that answer properly, strangers on the same ports,
 * and servers that are skipped or stay silent.
 */
import { expect, test } from "vitest";
import { detectLocalServers, serverKey } from "./detect-local-servers.ts";

const OLLAMA = "http://localhost:11434";
const LLAMA = "http://localhost:8080";
const LM_STUDIO = "http://localhost:1234/v1";

/** Answers by address; anything else refuses the connection. */
function servers(answers: Record<string, [status: number, body: unknown]>) {
  // Each address is noted before the answer is looked up, so refused requests are listed too.
  const asked: string[] = [];
  const fetch = async (url: string) => {
    asked.push(url);
    const answer = answers[url];
    // A real fetch also rejects with a TypeError when it can't connect.
    if (!answer) throw new TypeError("fetch failed");
    const [status, body] = answer;
    // A string goes out as it is, which lets a test send a body that isn't JSON.
    return new Response(typeof body === "string" ? body : JSON.stringify(body), { status });
  };
  return { asked, fetch };
}

test("finds the servers that answer as their kind does, one that still loads included", async () => {
  const { fetch } = servers({
    [`${OLLAMA}/api/version`]: [200, { version: "0.21.0" }],
    [`${LLAMA}/health`]: [503, { error: { message: "Loading model" } }],
    [`${LM_STUDIO}/models`]: [200, { data: [] }],
  });
  expect(await detectLocalServers(fetch)).toEqual([
    { type: "ollama", baseUrl: OLLAMA, label: "Ollama" },
    { type: "llamacpp", baseUrl: LLAMA, label: "llama.cpp" },
    { type: "openai-compatible", baseUrl: LM_STUDIO, label: "LM Studio" },
  ]);
});

test("other servers on these ports aren't taken for model servers", async () => {
  // Each answer fails for another reason: a page instead of JSON, a 503 without an error field,
  // and a proper list under the wrong status.
  const { fetch } = servers({
    [`${OLLAMA}/api/version`]: [200, "<html>"],
    [`${LLAMA}/health`]: [503, { status: "ok" }],
    [`${LM_STUDIO}/models`]: [404, { data: [] }],
  });
  expect(await detectLocalServers(fetch)).toEqual([]);
});

test("doesn't knock where it is told not to, or wait for who doesn't answer", async () => {
  const { asked, fetch } = servers({});
  // Requests to the llama.cpp address settle only when their signal aborts, so without a timeout
  // the detection would hang.
  const silent = (url: string, { signal }: { signal: AbortSignal }) =>
    url.startsWith(LLAMA)
      ? new Promise<Response>((_, reject) => {
          signal.addEventListener("abort", () => reject(signal.reason));
        })
      : fetch(url);
  const skip = new Set([serverKey("ollama", OLLAMA)]);
  // Dividing by 100 cuts the wait of 800 ms down to 8 ms.
  const found = await detectLocalServers(silent, skip, (ms) => AbortSignal.timeout(ms / 100));
  expect(found).toEqual([]);
  // Ollama was skipped and the silent address bypasses the recording fetch, which leaves LM Studio
  // alone.
  expect(asked).toEqual([`${LM_STUDIO}/models`]);
});
