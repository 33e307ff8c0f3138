/*
 * Looks for known media servers by sending one small request per probe and judging the JSON that
 * comes back. The table of probes says where to ask and which answer counts; the address and label
 * come from the preset of the same name. The probes run side by side and collect their finds in
 * one map. Once all have ended, finds that a more specific server explains are removed, and the
 * rest are sorted by label.
 */
import { imagePreset } from "@velmora/protocol/image-presets";
import type { DetectedImageServer } from "@velmora/protocol/images";
import { arr, isRecord, parseJson, rec, str } from "../loose-values.ts";

/**
 * Per probe, not in total: they run at the same time, so many silent ports cost about as much as
 * one.
 */
const TIMEOUT_MS = 800;

type DetectFetch = (url: string, init: RequestInit) => Promise<Response>;

/** The media servers that run on this computer, at the addresses where they usually do. */
export async function detectImageServers(
  fetch: DetectFetch,
  skip: ReadonlySet<string> = new Set(),
  timeout: (ms: number) => AbortSignal = AbortSignal.timeout,
): Promise<DetectedImageServer[]> {
  const found = new Map<string, DetectedImageServer>();
  const looks = PROBES.map(async (probe) => {
    const preset = imagePreset(probe.preset);
    // Servers to skip are not even asked. The address must match the preset's exactly.
    if (!preset || skip.has(preset.baseUrl)) return;
    const { id, type, baseUrl, label } = preset;
    // A refused connection or a timeout is the usual case, and must not reject the `Promise.all`
    // below. Such a probe goes on with undefined, so `accepts` has to turn that down without
    // throwing.
    const answer = await ask(fetch, baseUrl, probe, timeout(TIMEOUT_MS)).catch(() => undefined);
    if (probe.accepts(answer)) found.set(id, { preset: id, type, baseUrl, label });
  });
  await Promise.all(looks);
  // Has to wait for all the answers: the general server may well reply before the one that rules
  // it out.
  for (const { preset, unless = [] } of PROBES) {
    if (unless.some((other) => found.has(other))) found.delete(preset);
  }
  return [...found.values()].sort((a, b) => a.label.localeCompare(b.label));
}

/** Undefined for anything but JSON that came with the status 200. */
async function ask(
  fetch: DetectFetch,
  baseUrl: string,
  { path, posts }: Probe,
  signal: AbortSignal,
): Promise<unknown> {
  const post = { method: "POST", headers: { "content-type": "application/json" }, body: "{}" };
  // Redirects are not followed, so a 302 to a login page, say, stays a 302 and is turned down
  // below.
  const response = await fetch(baseUrl + path, {
    ...(posts && post),
    redirect: "manual",
    signal,
  });
  const body = await response.text();
  return response.status === 200 ? parseJson(body) : undefined;
}

interface Probe {
  readonly preset: string;
  readonly path: string;
  readonly posts?: true;
  readonly accepts: (body: unknown) => boolean;
  /** Presets of servers that answer like this one and more: with one of them, this is none. */
  readonly unless?: readonly string[];
}

/**
 * Asks only whether the names are there; their values may be null or empty.
 */
const has = (body: unknown, ...names: string[]) =>
  isRecord(body) && names.every((name) => name in body);
const hasText = (name: string) => (body: unknown) => str(rec(body)[name]) !== undefined;
const hasList = (name: string) => (body: unknown) => Array.isArray(rec(body)[name]);

/**
 * Some probes share a path and a test, such as the two for LocalAI. Both can be found at once, as
 * finds are kept by preset and not by address.
 */
const PROBES: readonly Probe[] = [
  {
    preset: "comfyui",
    path: "/system_stats",
    accepts: (body) => has(body, "system", "devices"),
  },
  {
    preset: "a1111",
    path: "/sdapi/v1/sd-models",
    accepts: Array.isArray,
    unless: ["forge", "sdnext"],
  },
  { preset: "forge", path: "/sdapi/v1/sd-modules", accepts: Array.isArray },
  { preset: "sdnext", path: "/sdapi/v1/version", accepts: (body) => rec(body).app === "sd.next" },
  {
    preset: "drawthings",
    path: "/sdapi/v1/options",
    // The last condition keeps out servers in the manner of AUTOMATIC1111, whose options at this
    // path name the model `sd_model_checkpoint`.
    accepts: (body) =>
      hasText("model")(body) && has(body, "guidance_scale") && !has(body, "sd_model_checkpoint"),
  },
  { preset: "koboldcpp", path: "/sdapi/v1/sd-models", accepts: (body) => arr(body).length > 0 },
  { preset: "sd-server", path: "/sdcpp/v1/models/status", accepts: hasText("state") },
  {
    preset: "swarmui",
    path: "/API/GetNewSession",
    posts: true,
    accepts: hasText("session_id"),
  },
  { preset: "invokeai", path: "/api/v1/app/version", accepts: hasText("version") },
  { preset: "localai", path: "/v1/models/capabilities", accepts: hasList("data") },
  { preset: "localai-speech", path: "/v1/models/capabilities", accepts: hasList("data") },
  {
    preset: "kokoro",
    path: "/v1/audio/voices",
    accepts: hasList("voices"),
  },
  {
    preset: "speaches",
    path: "/v1/audio/models",
    // Either name of the list will do.
    accepts: (body) => hasList("models")(body) || hasList("data")(body),
  },
  {
    preset: "koboldcpp-speech",
    path: "/api/extra/version",
    // The program's name isn't enough: it must also report that speech is on.
    accepts: (body) => rec(body).result === "KoboldCpp" && Boolean(rec(body).tts),
  },
  { preset: "chatterbox", path: "/v1/audio/voices", accepts: hasList("voices") },
  {
    preset: "ollama-speech",
    path: "/api/tags",
    // Ollama itself is not a speech server, so one of its installed models has to be a speech
    // model by name.
    accepts: (body) =>
      arr(rec(body).models).some((model) => /phonon/i.test(str(rec(model).name) ?? "")),
  },
  { preset: "acestep", path: "/v1/models", accepts: (body) => has(body, "code", "data") },
  {
    preset: "fish-speech",
    path: "/v1/health",
    // A loose test: a bare list or any object without `data` will do, even an empty one. No answer
    // is neither, so it fails.
    accepts: (body) => Array.isArray(body) || (isRecord(body) && !has(body, "data")),
  },
];
