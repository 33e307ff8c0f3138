import { expect, test } from "vitest";
import { fetchGuarded } from "./fetch-guarded.ts";

test("each address on the way to a result is checked, and its size is watched", async () => {
  const here = "http://93.184.215.14";
  const pinned: unknown[] = [];
  const redirect = (location?: string) =>
    new Response(null, { status: 302, headers: location ? { location } : {} });
  const troubles = [
    () => new Response("", { status: 503 }),
    () => {
      throw new TypeError("fetch failed");
    },
  ];
  const answers: Record<string, () => Response> = {
    "/troubled": () => troubles.shift()?.() ?? new Response("made"),
    "/moved": () => redirect("/made"),
    "/made": () => new Response("made"),
    "/inside": () => redirect("http://10.0.0.1/made"),
    "/nowhere": () => redirect(),
    "/round": () => redirect("/round"),
    "/broken": () => new Response("", { status: 500 }),
    "/huge": () => {
      const piece = new Uint8Array(33 * 1_048_576);
      return new Response(new ReadableStream({ pull: (to) => to.enqueue(piece) }));
    },
  };
  const load = (url: string) => {
    const fetch = async (to: string | URL | Request, init: { pin?: unknown } = {}) => {
      pinned.push(init.pin);
      return answers[new URL(String(to)).pathname]?.() ?? expect.unreachable();
    };
    const { signal } = new AbortController();
    const deps = { fetch, allowPrivate: false, pauseMs: 0 };
    return fetchGuarded(deps, url, signal, "image").then(
      (bytes) => Buffer.from(bytes).toString(),
      (error: Error) => error.message,
    );
  };
  const cases: [url: string, outcome: string][] = [
    [`${here}/moved`, "made"],
    [`${here}/troubled`, "made"],
    [
      `${here}/inside`,
      "10.0.0.1 resolves to a private network address, which WebFetch may not access.",
    ],
    [`${here}/nowhere`, "A redirect went nowhere."],
    [`${here}/round`, "Too many redirects fetching the image."],
    [`${here}/broken`, "Fetching the image failed (500)."],
    [`${here}/huge`, "The image is larger than 64 MB."],
    ["ftp://93.184.215.14/made", "Can't fetch an image from ftp:"],
    ["http://me:secret@93.184.215.14/made", "A URL with credentials isn't allowed."],
  ];
  for (const [url, outcome] of cases) expect(await load(url), url).toBe(outcome);
  expect(new Set(pinned.map((pin) => JSON.stringify(pin))).size).toBe(1);
  expect(pinned[0]).toEqual({ addresses: [{ address: "93.184.215.14", family: 4 }] });
});
