/*
 * Runs the decision service against a trial server or a replaced fetch, and checks what its
 * callers notice: which requests go out, which models are listed, how failures read and what is
 * kept in the state file. Each test gets its service from trial, together with the clock, the
 * logged lines and the settings, so it can move time or change the setup midway.
 */
import { join } from "node:path";
import type { DecisionQuestion } from "@velmora/protocol/decisions";
import { ProviderConfig } from "@velmora/protocol/settings";
import { expect, test, vi } from "vitest";
import { NodeWorkspaceFs } from "../fs/local-files.ts";
import { trialServer } from "../providers/trial-server.ts";
import { ScriptedClock } from "../scripted-clock.ts";
import { trialFolder } from "../trial-folder.ts";
import { DecisionService, type DecisionServiceDeps } from "./decision-service.ts";

const provider = (type: string, baseUrl: string) =>
  ProviderConfig.parse({ id: "own", type, name: "Ours", baseUrl });

type Settings = ReturnType<DecisionServiceDeps["settings"]>;

/** The service over one provider of text models, and settings that the test may change. */
function trial(text: ProviderConfig, more: Partial<DecisionServiceDeps> = {}) {
  const settings: { now: Settings } = { now: { enabled: true, services: [], text: [text] } };
  const lines: string[] = [];
  const clock = new ScriptedClock();
  const service = new DecisionService({
    // Read through a function, so a test that replaces settings.now changes what the running
    // service sees.
    settings: () => settings.now,
    credentials: async () => ({ headers: {} }),
    queue: () => null,
    scheduler: { hold: async () => () => {} },
    files: new NodeWorkspaceFs(),
    stateFile: join(trialFolder(), "decisions.json"),
    fetch,
    clock,
    log: (line) => lines.push(line),
    ...more,
  });
  return { service, settings, lines, clock };
}

const questions: DecisionQuestion[] = [{ name: "q", type: "yesno", instructions: "?" }];
const foreground = { admin: false, priority: "foreground" } as const;
const decide = (service: DecisionService) =>
  service.decide({ state: { say: "yes" }, questions }, foreground);

test("a server of unknown format is asked in both, and then only in the one that it answers", async () => {
  const server = await trialServer({ models: [{ id: "nimble" }] });
  const { service } = trial(provider("llamacpp", server.url("llama-server")));
  await decide(service);
  expect((await decide(service)).answers).toEqual([{ type: "yesno", name: "q", probability: 0.9 }]);
  const paths = server.log.filter(({ method }) => method === "POST").map(({ path }) => path);
  // The first question is tried in both formats, the second goes straight to the one that was
  // answered.
  expect(paths).toEqual(["/v1/systemone", "/v1/decisions", "/v1/decisions"]);
  server.assertClean();
});

test("LM Studio loads its model once, and again when it has dropped it", async () => {
  const model = { id: "small", loaded: false, entry: { type: "decision" } };
  const server = await trialServer({ models: [model] });
  const { service } = trial(provider("openai-compatible", server.url("lm-studio")));
  const posts = () => {
    const paths = server.log.filter(({ method }) => method === "POST").map(({ path }) => path);
    // Emptying the log makes each call tell only the requests since the last one.
    server.log.length = 0;
    return paths;
  };
  const [load, ask] = ["/api/v1/models/load", "/v1/decisions"];
  await service.status(true);
  // Both questions find the model not loaded, yet one load goes out: the second waits for the
  // first one's load.
  await Promise.all([decide(service), decide(service)]);
  expect(posts()).toEqual([load, ask, ask]);

  const dropped = { fault: "error", status: 400, message: "The model is not loaded" } as const;
  // The fault is limited to the first use, so the question fails once, the model is loaded again
  // and the repeat gets its answer.
  server.rules.replace([{ match: { route: ask, use: 1 }, reply: [dropped] }]);
  await decide(service);
  expect(posts()).toEqual([ask, load, ask]);
  // Without that limit the repeat after the new load is refused as well, and the error reaches the
  // caller.
  server.rules.replace([{ match: { route: ask }, reply: [dropped] }]);
  await expect(decide(service)).rejects.toThrow("small isn’t loaded in Ours: load it there");
});

test("nobody waits for a new list while there is one for the same settings", async () => {
  // Each entry is one list that the server will give. The stub waits for the newest entry, so the
  // test decides when a list arrives.
  const found = [Promise.withResolvers<string[]>()];
  const fetched = vi.fn(async () => {
    const names = await found.at(-1)?.promise;
    return Response.json({ models: names?.map((name) => ({ name, capabilities: ["decision"] })) });
  });
  const { service, settings, clock } = trial(provider("ollama", "http://127.0.0.1:1"), {
    fetch: fetched,
  });
  const told = vi.fn();
  service.onChange(told);
  const sources = async () => (await service.status(true)).sources.map(({ label }) => label);
  found[0]?.resolve(["one"]);
  expect([await sources(), await sources()]).toEqual([["one"], ["one"]]);
  expect(fetched).toHaveBeenCalledTimes(1);

  found.push(Promise.withResolvers());
  service.changed();
  // The second list is still pending here, so this answer can only be the old one.
  expect(await sources()).toEqual(["one"]);
  found[1]?.resolve(["one", "two"]);
  // The first call was for the first list, the second is for the model that came with the new one.
  await vi.waitFor(() => expect(told).toHaveBeenCalledTimes(2));
  expect(await sources()).toEqual(["one", "two"]);

  // A list is fresh while its age is below five minutes, so at exactly five minutes the next
  // question starts a third fetch.
  clock.pass(5 * 60_000);
  await sources();
  expect(fetched).toHaveBeenCalledTimes(3);

  found.push(Promise.withResolvers());
  // Another address makes the old list one for other settings. It no longer counts, and the caller
  // has to wait for the new one.
  settings.now = { ...settings.now, text: [provider("ollama", "http://127.0.0.1:2")] };
  const next = sources();
  found[2]?.resolve(["three"]);
  expect(await next).toEqual(["three"]);
  // The fetch after five minutes brought the same two models, so it told nobody. The third call
  // belongs to the new address.
  expect(told).toHaveBeenCalledTimes(3);
});

test("a model that costs money is only asked when an admin chose it", async () => {
  const { service, settings } = trial(provider("openai", "https://api.openai.com"));
  const [source] = (await service.status(true)).sources;
  expect(source?.id).toBe("text:own:gpt-6-luna");
  // Being listed isn't enough: the service becomes ready once the settings name this source.
  expect(service.ready()).toBe(false);
  await expect(decide(service)).rejects.toThrow("No decision model is set up.");
  settings.now = { ...settings.now, source: source?.id };
  expect((await service.status(false)).source).toEqual(source);
  expect(service.ready()).toBe(true);
  // The choice stays in the settings, but its provider is gone, so there is nothing left to ask.
  settings.now = { ...settings.now, text: [] };
  expect(service.ready()).toBe(false);
});

test("a key that can't be sent isn't told to whoever asks", async () => {
  // A header value can't hold a line break, so the request fails before it is sent, with an error
  // that may quote the key.
  const credentials = async () => ({ apiKey: "sk-1234\n5678", headers: {} });
  const { service } = trial(provider("ollama", "http://127.0.0.1:1"), { credentials });
  service.changed();
  await expect(
    service.decide(
      { state: "yes", questions, source: "text:own:tev1" },
      { ...foreground, admin: true },
    ),
  ).rejects.toThrow(/^Ours couldn’t be reached: (?!.*5678).*\*\*\*/s);
});

test("the system's own questions wait no longer than they may, and a failure is only logged", async () => {
  // This fetch never settles, so only the limit of 10 ms can end the question.
  const silent = trial(provider("ollama", "http://127.0.0.1:1"), {
    fetch: () => new Promise(() => {}),
    clock: Object.assign(new ScriptedClock(), { timeout: () => AbortSignal.timeout(10) }),
  });
  const options = { purpose: "memory", priority: "background", timeoutMs: 10 } as const;
  expect(await silent.service.ask("yes", questions, options)).toBeNull();
  expect(silent.lines).toEqual([
    expect.stringMatching(/^Decision model \(memory\) didn't answer: /),
  ]);

  const gone = new AbortController();
  gone.abort();
  await silent.service.ask("yes", questions, { ...options, signal: gone.signal });
  // The one line is from the question before: a caller that has already given up adds none.
  expect(silent.lines).toHaveLength(1);
});

test("the comparison with the reviewer outlives a restart", async () => {
  const stateFile = join(trialFolder(), "decisions.json");
  const files = new NodeWorkspaceFs();
  // Each start makes a new service over the same state file, which stands in for a restart.
  const start = async () => {
    const { service } = trial(provider("anthropic", "https://a.example"), { stateFile, files });
    await service.load();
    return { service, comparison: async () => (await service.status(true)).comparison };
  };
  const { service, comparison } = await start();
  const judged = { reviewerVerdict: "BLOCK: No.", tool: "Bash", summary: "x".repeat(400), ms: 100 };
  service.compared({ ...judged, wouldAllow: false, reviewerAllowed: false });
  service.compared({ ...judged, wouldAllow: true, reviewerAllowed: true });
  // Eleven misses are one more than the log keeps, so number 1 drops out.
  for (let count = 1; count <= 11; count += 1) {
    service.compared({ ...judged, wouldAllow: true, reviewerAllowed: false, tool: `${count}` });
  }
  for (const ms of [300, 200, 400]) service.approvedOne(ms);
  const counts = {
    checked: 13,
    leftToReviewer: 1,
    bothAllowed: 1,
    wronglyAllowed: 11,
    approved: 3,
  };
  const seen = await comparison();
  // Sixteen times were noted, thirteen of them 100. Index 8 of the sorted list is still one of
  // those.
  expect(seen).toMatchObject({ ...counts, medianMs: 100 });
  expect(seen?.misses.map(({ tool }) => Number(tool))).toEqual([11, 10, 9, 8, 7, 6, 5, 4, 3, 2]);
  expect(seen?.misses[0]?.summary).toHaveLength(300);

  // The counts are written in the background after the calls have returned, so the file is read
  // until the last approval shows up.
  await vi.waitFor(async () => expect(await files.read(stateFile)).toContain('"approved":3'));
  expect(await (await start()).comparison()).toEqual(seen);
  // Without since the file isn't accepted, so its 13 is dropped too and counting starts at 0.
  await files.write(stateFile, '{"checked":13}');
  expect(await (await start()).comparison()).toMatchObject({
    checked: 0,
    misses: [],
    medianMs: null,
  });
});
