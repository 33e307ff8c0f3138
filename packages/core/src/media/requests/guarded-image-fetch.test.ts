import { expect, test } from "vitest";
import { guardedImageFetch } from "./guarded-image-fetch.ts";
import { multipart } from "./multipart.ts";

const BASE = "https://paint.example";

/** Asks a service that answers one status and address after another. */
async function ask(answers: readonly (readonly [status: number, location?: string])[]) {
  const left = [...answers];
  const sent: string[] = [];
  const fetch = guardedImageFetch(async (input, { method = "GET", body } = {}) => {
    sent.push(`${method} ${new URL(String(input)).pathname}${body ? " body" : ""}`);
    const [status = 200, location] = left.shift() ?? [];
    const content = status === 200 ? "12345" : null;
    return new Response(content, { status, headers: location ? { location } : {} });
  }, 5);
  const response = fetch(`${BASE}/a`, { method: "POST", body: "x" });
  const outcome = await response.then((answer) => answer.text(), String);
  return { sent: sent.join(", "), outcome };
}

test.each([
  ["a moved POST", [[302, "/b"]], "POST /a body, GET /b", "12345"],
  ["a POST to send again", [[307, `${BASE}/b`]], "POST /a body, POST /b body", "12345"],
  ["an answer without an address", [[304]], "POST /a body", ""],
  [
    "another host",
    [[302, "https://other.example/b"]],
    "POST /a body",
    "Error: paint.example redirected to another host, which isn't followed.",
  ],
  [
    "another port",
    [[302, "https://paint.example:8443/b"]],
    "POST /a body",
    "Error: paint.example redirected to another host, which isn't followed.",
  ],
  [
    "no end",
    [308, 308, 308, 308].map((status) => [status, "/a"] as const),
    "POST /a body, POST /a body, POST /a body, POST /a body",
    "Error: Too many redirects.",
  ],
] as const)("%s", async (_, answers, sent, outcome) => {
  expect(await ask(answers)).toEqual({ sent, outcome });
});

test("an answer is read up to its limit", async () => {
  const pieces = async (limit: number) => {
    const body = ReadableStream.from(["123", "45"].map((piece) => Buffer.from(piece)));
    const fetch = guardedImageFetch(async () => new Response(body), limit);
    const read: string[] = [];
    const reading = async () => {
      for await (const piece of (await fetch(BASE)).body ?? []) read.push(`${Buffer.from(piece)}`);
    };
    await reading().catch((error: Error) => read.push(error.message));
    return read;
  };
  expect(await pieces(5)).toEqual(["123", "45"]);
  expect(await pieces(4)).toEqual(["123", "The answer is too large."]);
});

test("a form reads back as it was written", async () => {
  const file = {
    name: 'im"age',
    filename: "a\r\n.png",
    mime: "image/png",
    bytes: Buffer.from("å"),
  };
  const { body, contentType } = multipart([{ name: "prompt", value: "Grün" }, file]);
  const form = await new Response(body, { headers: { "content-type": contentType } }).formData();
  expect(form.get("prompt")).toBe("Grün");
  const image = form.get("im_age");
  expect(image).toMatchObject({ name: "a__.png", type: "image/png", size: 2 });
});
