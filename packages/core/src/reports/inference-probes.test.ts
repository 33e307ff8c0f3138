import { ReportInference } from "@velmora/protocol/report-diagnostics";
import { expect, test } from "vitest";
import { probeInference } from "./inference-probes.ts";

const who = { home: "/home/ada", words: ["ada"] };
const local = "http://127.0.0.1:1234";

/** Servers that have these pages; a number is a status without a page. */
async function probe(
  type: string,
  pages: Readonly<Record<string, object | number>>,
  baseUrl = local,
) {
  const fetch = async (url: unknown) => {
    const page = pages[String(url).replace(local, "")] ?? 404;
    return typeof page === "number" ? new Response("", { status: page }) : Response.json(page);
  };
  const [found] = await probeInference(fetch, [{ type, baseUrl }], who);
  return found && ReportInference.parse(JSON.parse(JSON.stringify(found)));
}

const host = "localhost:1234";

test("Ollama tells its models, and those that are loaded when it can", async () => {
  const model = {
    name: "ada/tiny",
    size: 5,
    details: { family: "llama", quantization_level: "Q4" },
  };
  const pages = { "/api/version": { version: "0.5" }, "/api/tags": { models: [model, {}] } };
  const models = [
    { name: "<private>/tiny", sizeBytes: 5, family: "llama", quantization: "Q4" },
    { name: "unknown" },
  ];
  expect(await probe("ollama", pages)).toEqual({ kind: "ollama", host, version: "0.5", models });
  const loaded = { "/api/ps": { models: [{ model: "a", size_vram: 3, expires_at: "soon" }] } };
  expect(await probe("ollama", { ...pages, ...loaded })).toMatchObject({
    loaded: [{ name: "a", vramBytes: 3, expiresAt: "soon" }],
  });
  expect(await probe("ollama", { "/api/tags": {} })).toEqual({
    kind: "ollama",
    host,
    error: "HTTP 404",
  });
});

test("other servers tell what they can", async () => {
  const path = "/home/ada/models/tiny.gguf";
  const props = { build_info: "b1", total_slots: 4, model_path: path };
  const settings = { default_generation_settings: { n_ctx: 4096 } };
  const llama = {
    "/props": { ...props, ...settings },
    "/health": 503,
    "/v1/models": { data: [{ id: path }] },
  };
  expect(await probe("llamacpp", llama, `${local}/v1/`)).toEqual({
    ...{ kind: "llamacpp", host, version: "b1", slots: 4 },
    models: [{ name: "tiny.gguf" }],
    loaded: [{ name: "tiny.gguf", contextLength: 4096 }],
    notes: { health: "loading the model (HTTP 503)" },
  });
  const studio = [{ id: "a", state: "loaded", arch: "llama", max_context_length: 9 }, { id: "b" }];
  const model = { name: "a", family: "llama", contextLength: 9 };
  expect(await probe("openai-compatible", { "/api/v0/models": { data: studio } })).toEqual({
    ...{ kind: "lmstudio", host, models: [model, { name: "b" }], loaded: [model] },
  });
  const vllm = {
    "/version": { version: "0.9" },
    "/v1/models": { data: [{ id: path, max_model_len: 9 }] },
  };
  expect(await probe("openai-compatible", vllm, `${local}/v1`)).toEqual({
    ...{ kind: "vllm", host, version: "0.9" },
    models: [{ name: "tiny.gguf", contextLength: 9 }],
  });
  const system = { comfyui_version: "0.3", python_version: "3.12.1 (main)", ram_free: 7.6e9 };
  const stats = { system, devices: [{ type: "cuda", vram_total: 8, vram_free: 4 }] };
  expect(await probe("comfyui", { "/system_stats": stats })).toEqual({
    ...{ kind: "comfyui", host, version: "0.3" },
    devices: [{ name: "device", type: "cuda", vramBytes: 8, vramFreeBytes: 4 }],
    notes: { python: "3.12.1", "RAM free": "8 GB" },
  });
  expect(await probe("a1111", {})).toEqual({
    kind: "a1111",
    host,
    notes: { answered: "HTTP 404" },
  });
});

test("each local server is asked once, and no public one", async () => {
  const failures = [
    new DOMException("Took too long", "TimeoutError"),
    new TypeError("fetch failed", { cause: new Error("connect ECONNREFUSED 127.0.0.1:5") }),
  ];
  const fetch = async () => {
    throw failures.shift();
  };
  const types = ["swarmui", "invokeai", "openai"];
  const providers = types.flatMap((type) =>
    [local, `${local}/`, "https://models.example"].map((baseUrl) => ({ type, baseUrl })),
  );
  expect(await probeInference(fetch, providers, who)).toEqual([
    { kind: "swarmui", host, error: "No answer within 1.5 s." },
    { kind: "invokeai", host, error: "connect ECONNREFUSED <address>" },
  ]);
});
