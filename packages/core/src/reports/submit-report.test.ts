/*
 * Tries out the sending of a report and the checks of its screenshots. The size limits are tested
 * with a fetch that always fails, so the message shows whether a report was stopped before or at
 * the network. Cancelling runs against a local server with a collector that asks for much work.
 */
import { startMediaServer } from "@velmora/testkit/media-server/media-server";
import { ReportCollector } from "@velmora/testkit/report-collector";
import { expect, onTestFinished, test } from "vitest";
import { findNonce } from "./proof-of-work.ts";
import { reportScreenshot } from "./screenshot.ts";
import { type Report, submitReport } from "./submit-report.ts";

const report: Report = {
  envelope: {
    ...{ v: 1, kind: "issue", title: "It stops", description: "It stops at once", createdAt: 1 },
    app: { version: "1", surface: "web", mode: "web" },
    attachments: { chat: false, screenshots: [] },
  },
  chat: null,
  screenshots: [],
};
const signal = new AbortController().signal;

test("a report that is too large isn't sent", async () => {
  const send = (change: Partial<Report>) => {
    // A report within the limits gets as far as this rejection, which comes out as "Couldn't
    // reach". One that is too large has to fail before it.
    const fetch = () => Promise.reject(new Error("Nothing is asked."));
    return submitReport({ ...report, ...change }, { fetch, baseUrl: "https://a.example" }, signal);
  };
  const settings = "x".repeat(1_000_000);
  const envelope = { ...report.envelope, diagnostics: { collectedAt: 1, settings } };
  await expect(send({ envelope })).rejects.toThrow("The diagnostics are too large to send.");

  // What is left for a screenshot beside the envelope's JSON. With no chat these two parts are the
  // whole sum, so one byte more tips it over.
  const fits = 13_936_000 - Buffer.byteLength(JSON.stringify(report.envelope));
  const shot = (bytes: number) =>
    ({
      name: "shot0",
      mime: "image/png",
      width: 1,
      height: 1,
      bytes: new Uint8Array(bytes),
    }) as const;
  await expect(send({ screenshots: [shot(fits + 1)] })).rejects.toThrow("The report is too large");
  await expect(send({ screenshots: [shot(fits)] })).rejects.toThrow("Couldn't reach");
});

test("who cancels a report ends the search for its proof", async () => {
  const collector = new ReportCollector();
  collector.bits = 30;
  const server = await startMediaServer(collector);
  onTestFinished(() => server.close());
  const cancel = new AbortController();
  const sent = submitReport(report, { fetch, baseUrl: server.url }, cancel.signal);
  // Cancelling waits until the server has logged a request. Each round gives way to the event
  // loop, without which neither side could go on.
  while (server.log.length === 0) await new Promise(setImmediate);
  cancel.abort();
  await expect(sent).rejects.toThrow("aborted");
  // Zero bits ask for nothing, so the first nonce, "0", will do.
  expect(await findNonce({ challenge: "c", bits: 0 }, "hash", signal)).toBe("0");
});

/**
 * As UTF-8, "\x89" would become two bytes and no signature would match.
 */
const base64 = (start: string) => Buffer.from(start, "latin1").toString("base64");

test.each([
  ["image/png", base64("\x89PNG..."), 100, undefined],
  ["image/jpeg", base64("\xff\xd8\xff..."), 5120, undefined],
  ["image/webp", base64("RIFF....WEBP"), 100, undefined],
  ["image/png", base64("\xff\xd8\xff..."), 100, "A screenshot is not the picture it says it is."],
  ["image/png", base64("\x89PNG..."), 6000, "A screenshot is too large. Take it out and"],
  ["image/png", base64("\x89PNG".repeat(650_000)), 100, "A screenshot is too large, even"],
  ["image/png", "", 100, "A screenshot is empty."],
] as const)("a %s is checked", (mime, dataBase64, width, problem) => {
  const checked = reportScreenshot("shot0", { mime, dataBase64, width, height: 100 });
  // Both messages about size begin alike, so the rows quote them far enough to tell the check of
  // the bytes from that of the sides.
  if (problem) expect(checked).toContain(problem);
  else expect(checked).toMatchObject({ name: "shot0", mime, width });
});
