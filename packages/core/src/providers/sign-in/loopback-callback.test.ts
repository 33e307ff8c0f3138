/*
 * Starts a real listener and fetches from it as a browser would, to check which requests reach the
 * finish function and how its outcomes (null, a reason, a thrown error) become a status and a
 * page.
 */
import { afterEach, expect, test } from "vitest";
import { type LoopbackCallback, loopbackCallback } from "./loopback-callback.ts";

let callback: LoopbackCallback;
afterEach(() => callback.close());

test("the browser's return is answered with a page, however it went", async () => {
  const seen: string[] = [];
  callback = await loopbackCallback(async (query) => {
    seen.push(String(query));
    if (query.has("throw")) throw new Error("It broke.");
    return query.has("code") ? null : `<b>"Refused" & 'gone'</b>`;
  });
  const open = async (query: string) => {
    const response = await fetch(`${callback.redirectUrl}${query}`);
    return [response.status, await response.text()] as const;
  };
  expect(callback.redirectUrl).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/oauth\/callback$/);
  // The address asked for is /oauth/callback/other. Only the exact path reaches finish, so seen
  // gets no entry from this request.
  expect(await open("/other")).toEqual([404, ""]);
  const [status, page] = await open("?code=1&state=a%20b");
  expect([status, page]).toEqual([200, expect.stringContaining("<title>Signed in · Velmora<")]);
  const escaped = "<p>&#60;b&#62;&#34;Refused&#34; &#38; &#39;gone&#39;&#60;/b&#62;</p>";
  expect(await open("?state=a")).toEqual([400, expect.stringContaining(escaped)]);
  expect(await open("?throw")).toEqual([400, expect.stringContaining("<p>It broke.</p>")]);
  // The parsed parameters are written out anew: %20 turns into a plus, and the bare throw gains an
  // equals sign.
  expect(seen).toEqual(["code=1&state=a+b", "state=a", "throw="]);
});
