import { afterEach, expect, test, vi } from "vitest";
import { addReportPictures } from "./add-report-pictures.ts";
import { PictureRefusal, type ReportPicture } from "./report-picture.ts";
import { useReportStore } from "./report-store.ts";
import { coverageSentence, formatMegabytes } from "./report-texts.ts";

const picture = (id: string): ReportPicture => ({
  ...{ id, mime: "image/webp", dataBase64: "", width: 1, height: 1, bytes: 1 },
  ...{ url: `blob:${id}`, source: "added" },
});
const file = (name: string, type = "image/png") => new File(["x"], name, { type });
/**
 * Throws a PictureRefusal for the name “bad”, so one file of a batch can fail while its neighbours
 * succeed.
 */
const compress = async (blob: Blob) => {
  const { name } = blob as File;
  if (name === "bad") throw new PictureRefusal("That picture could not be read.");
  return picture(name);
};
const shots = () => useReportStore.getState().shots.map(({ id }) => id);

// The store would otherwise carry its pictures, drafts and open dialog into the next test, and the
// spy on URL would stay in place.
afterEach(() => {
  useReportStore.getState().sent("issue");
  useReportStore.getState().close();
  vi.restoreAllMocks();
});

test("at most four pictures go along, and each that goes is let go of", async () => {
  const revoked = vi.spyOn(URL, "revokeObjectURL");
  // The text file is passed over without a message: null comes back and “a” alone is added.
  expect(await addReportPictures([file("a"), file("notes", "text/plain")], compress)).toBeNull();
  // A refused picture does not stop the batch. Its message is returned, yet “b” and “c” are still
  // added, which makes three.
  expect(await addReportPictures([file("bad"), file("b"), file("c")], compress)).toBe(
    "That picture could not be read.",
  );
  const more = ["d", "e"].map((name) => file(name));
  // Three are held, so “d” takes the last place and “e” meets the limit.
  expect(await addReportPictures(more, compress)).toBe("At most 4 pictures.");
  expect(shots()).toEqual(["a", "b", "c", "d"]);

  const { open_, setKind } = useReportStore.getState();
  // A picture that comes with opening is kept even when four are held: the oldest, “a”, makes
  // room, and its object URL is revoked so that the browser can free the image.
  open_("issue", picture("window"), true);
  expect(shots()).toEqual(["b", "c", "d", "window"]);
  expect(revoked.mock.calls).toEqual([["blob:a"]]);

  // While the dialog is open, another way in only changes what it is about.
  setKind("feature");
  // The dialog is already open, so opens stays at 1 and the false given for fromHere is not taken
  // over.
  open_("feature", null, false);
  expect(useReportStore.getState()).toMatchObject({ kind: "feature", opens: 1, fromHere: true });
});

test("a sent report takes its own words along, not those of the other kind", () => {
  const { setDraft, sent } = useReportStore.getState();
  setDraft("issue", { title: "Chat stops" });
  setDraft("feature", { title: "Search in PDFs" });
  sent("issue");
  const { drafts } = useReportStore.getState();
  expect([drafts.issue.title, drafts.feature.title]).toEqual(["", "Search in PDFs"]);
});

test.each([
  [{ total: 0, included: 0, shortened: 0 }, "It has no messages yet."],
  [{ total: 1, included: 1, shortened: 0 }, "All 1 message."],
  [
    { total: 300, included: 12, shortened: 2 },
    "12 of its 300 messages: how it started and the newest ones, some shortened to fit.",
  ],
])("of a conversation with %j", (coverage, sentence) => {
  expect(coverageSentence({ coverage: { ...coverage, omitted: [] } })).toBe(sentence);
});

test("sizes", () => {
  expect([123_456, 2_480_000].map(formatMegabytes)).toEqual(["0.12 MB", "2.5 MB"]);
});
