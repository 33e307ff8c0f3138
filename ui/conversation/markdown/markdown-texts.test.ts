/*
 * Checks the text helpers behind answers and pages: escaping dollars that aren't math, setting off
 * block math, recognising paths, and turning picture references into addresses or data. The
 * builders image and ref take the same digit and so give a blob and the reference that matches it.
 * In the last test the order counts, since what fetchImageRefs loads reaches the next
 * inlineImageRefs call without being passed to it.
 */
import { expect, test } from "vitest";
import { trialMessage } from "../trial-messages.ts";
import { escapeLoneDollars } from "./escape-lone-dollars.ts";
import { conversationImages, resolveImageRefs } from "./image-refs.ts";
import {
  fetchImageRefs,
  IMAGE_PLACEHOLDERS,
  imageRefsToFetch,
  inlineImageRefs,
  PENDING_IMAGE,
} from "./inline-image-refs.ts";
import { looksLikePath } from "./looks-like-path.ts";
import { splitBlockMath } from "./split-block-math.ts";

test.each([
  ["from $5 to $10 a piece", "from \\$5 to \\$10 a piece"],
  ["costs $5 and not 6$.", "costs \\$5 and not 6\\$."],
  ["so $a+b$ and $x^2$, for $9", "so $a+b$ and $x^2$, for \\$9"],
  ["`$HOME` and ``a`$b`` but $c", "`$HOME` and ``a`$b`` but \\$c"],
  ["$$\na $ b\n$$ then \\$3", "$$\na $ b\n$$ then \\$3"],
  ["cd $HOME/src and $HOME/bin", "cd \\$HOME/src and \\$HOME/bin"],
  ["US$ 5", "US\\$ 5"],
  ["an `open and $x$", "an `open and $x$"],
])("%j is money or math", (text, escaped) => {
  expect(escapeLoneDollars(text)).toBe(escaped);
});

test("a long price list doesn't take longer than its length", () => {
  // Three characters a piece make 300,000, and one backslash for each dollar brings that to
  // 400,000.
  const list = "$1 ".repeat(100_000);
  const start = performance.now();
  expect(escapeLoneDollars(list)).toHaveLength(400_000);
  expect(performance.now() - start).toBeLessThan(3000);
});

test("math that fills a line becomes a block, except in code", () => {
  expect(splitBlockMath("a\n$$E=mc^2$$ \nb $$c$$\n```\n$$d$$\n```")).toBe(
    "a\n$$\nE=mc^2\n$$\nb $$c$$\n```\n$$d$$\n```",
  );
});

// The last row has 150 times two characters and one more, 301 in all, which is just over the limit
// of 300.
test.each([
  ["src/app/main.go", true],
  ["a/b", true],
  ["README.MD", true],
  ["http://x/y", false],
  ["...", false],
  ["useState", false],
  [`${"a/".repeat(150)}b`, false],
])("whether %j is a path", (text, isPath) => {
  expect(looksLikePath(text)).toBe(isPath);
});

const image = (digit: number) => ({
  type: "image" as const,
  mime: "image/png",
  blob: `${digit.toString(16)}0123abc${"0".repeat(56)}`,
});
/**
 * The id repeats the first eight characters of the blob that image builds for this digit.
 */
const ref = (digit: number) => `velmora-image:img_${digit.toString(16)}0123abc`;

test("an answer's references to pictures lead to those of its conversation", () => {
  const generated = [{ ...image(2), id: "x", width: 1, height: 1 }] as never;
  const result = { type: "tool_result", callId: "c", content: [image(1)], generated } as const;
  const images = conversationImages([
    trialMessage({ id: "m", parts: [image(0), { ...result, content: [image(1)] }] }),
  ]);
  // Keys follow the blobs, so the generated picture isn't found under its own id "x", and picture
  // 1, which occurs twice, has one entry.
  expect([...images.keys()]).toEqual(["img_00123abc", "img_10123abc", "img_20123abc"]);
  expect(resolveImageRefs(`![a](${ref(1)}) ![b](${ref(9)}) ${ref(1)}d`, images)).toBe(
    `![a](https://images.velmora.invalid/img_10123abc) ![b]() ${ref(1)}d`,
  );
});

test("pages get twelve pictures at most, within their limits", async () => {
  const digits = Array.from({ length: 13 }, (_, digit) => digit);
  const images = conversationImages([trialMessage({ id: "m", parts: digits.map(image) })]);
  const text = digits.map(ref).join(" ");
  expect(inlineImageRefs(text, images)).toMatchObject({ pending: true });
  expect(inlineImageRefs(ref(0), images).content).toBe(PENDING_IMAGE);

  const toFetch = imageRefsToFetch(text, images);
  expect(toFetch).toHaveLength(12);
  // Picture 0 fails, picture 1 is over two million characters long, and the others have 1.5
  // million each.
  await fetchImageRefs(toFetch, async ({ id }) => {
    if (id.startsWith("img_0")) throw new Error("gone");
    return `data:${id.startsWith("img_1") ? "x".repeat(2_000_001) : "y".repeat(1_500_000)}`;
  });
  const { content, pending } = inlineImageRefs(text, images);
  const { unknown, tooLarge } = IMAGE_PLACEHOLDERS;
  const placed = content.split(" ").map((url) => (url.startsWith("data:y") ? "data" : url));
  expect(pending).toBe(false);
  // Pictures 2 to 6 take up 7.5 million characters together; from the next one on, the page has no
  // room left.
  expect(placed).toEqual([unknown, tooLarge, ...Array(5).fill("data"), ...Array(6).fill(tooLarge)]);
});
