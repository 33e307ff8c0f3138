/*
 * Checks the pure helpers of the gallery with worked numbers: row layout, tile shapes, the texts
 * for an empty list and storage sizes.
 */
import { expect, test } from "vitest";
import { formatStorageSize, galleryNoun, nothingFoundText } from "./gallery-words.ts";
import { tileAspect } from "./justified-gallery.tsx";
import { justifiedRows } from "./justified-rows.ts";

test("rows fill the width, and the last one isn't blown up", () => {
  // Three squares need 3 × 216 + 12 = 660, so they close at (600 - 12) / 3 = 196. The last tile is
  // only 432 wide at the usual height and keeps it.
  const rows = justifiedRows([1, 1, 1, 2], 600, 216, 6);
  expect(rows).toEqual([
    { height: 196, widths: [196, 196, 196] },
    { height: 216, widths: [432] },
  ]);
  // A ratio of 4 is capped at 2.5, an unknown size counts as square, and a sound has a fixed
  // shape.
  const shapes = [
    { width: 4000, height: 1000 },
    { width: 0, height: 0 },
    { kind: "audio", width: 0, height: 0 } as const,
  ];
  expect(shapes.map(tileAspect)).toEqual([2.5, 1, 1.6]);
});

test("an empty gallery names what it looked for", () => {
  const noun = galleryNoun("all", { videos: false, sounds: true });
  expect(nothingFoundText(noun, "harbour", "all")).toBe("No images or sounds match “harbour”.");
  expect(nothingFoundText("images", "", "all")).toBe("No images from this model yet.");
  expect(nothingFoundText("videos", "", "video")).toBe("No videos yet.");
  // 999 bytes round up to 1 KB.
  const sizes = [999, 1500, 2_345_000, 2_345_000_000].map(formatStorageSize);
  expect(sizes).toEqual(["1 KB", "2 KB", "2 MB", "2.3 GB"]);
});
