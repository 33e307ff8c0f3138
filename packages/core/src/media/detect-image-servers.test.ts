/*
 * Tests which media servers are recognised, using a fake `fetch` that answers by port and path
 * instead of the network. Only labels are compared, in the sorted order in which they are
 * returned.
 */
import { expect, test } from "vitest";
import { detectImageServers } from "./detect-image-servers.ts";

/** Finds servers among those that answer so, by port and path. */
async function labels(answers: Readonly<Record<string, unknown>>, skip: string[] = []) {
  const fetch = async (url: string) => {
    const { port, pathname } = new URL(url);
    const body = answers[port + pathname];
    // An address without an answer fails as the real `fetch` does when nothing listens there.
    if (body === undefined) throw new TypeError("fetch failed");
    // A number stands for a status with an empty object as its body, such as the 302 below, which
    // must not count as a server.
    return typeof body === "number" ? new Response("{}", { status: body }) : Response.json(body);
  };
  return (await detectImageServers(fetch, new Set(skip))).map(({ label }) => label);
}

test("each program is known by its answer", async () => {
  const models = [{ title: "sdxl" }];
  expect(await labels({})).toEqual([]);
  expect(
    await labels({
      "8188/system_stats": { system: {}, devices: [] },
      "7860/sdapi/v1/sd-models": models,
      "7860/sdapi/v1/options": { model: "flux", guidance_scale: 4 },
      "8001/v1/models": { code: 200, data: [] },
      "5001/sdapi/v1/sd-models": [],
      "5001/api/extra/version": { result: "KoboldCpp", tts: true },
      "7801/API/GetNewSession": { session_id: "1" },
      "9090/api/v1/app/version": 302,
      "8080/v1/health": [],
      "8880/v1/audio/voices": { voices: ["af_heart"] },
      "8000/v1/audio/models": { models: [], object: "list" },
      "11434/api/tags": { models: [{ name: "Phonon-2" }] },
    }),
  ).toEqual([
    ...["ACE-Step 1.5", "AUTOMATIC1111", "ComfyUI", "Draw Things", "Fish Speech"],
    ...["KoboldCpp speech", "Kokoro-FastAPI", "Ollama speech", "Speaches", "SwarmUI"],
  ]);
  // Both probes on this port match, but the more specific one must push out the general one.
  const forge = { "7860/sdapi/v1/sd-models": models, "7860/sdapi/v1/sd-modules": [] };
  expect(await labels(forge)).toEqual(["Forge"]);
  expect(await labels(forge, ["http://127.0.0.1:7860"])).toEqual([]);
  // Addresses to skip are compared as exact text, so a slash at the end makes a different one.
  expect(await labels(forge, ["http://127.0.0.1:7860/"])).toEqual(["Forge"]);
});
