/** From the loose words of a request ("16:9", "large") to a size that a model makes. */
import type { ImageSize, ImageSizes } from "@velmora/protocol/images";

export type SizeWord = "small" | "medium" | "large";
type FreeSizes = Extract<ImageSizes, { kind: "free" }>;

/**
 * Scales the side and not the area: large is 1.5 times as long each way and so 2.25 times the
 * area.
 */
const SIDE_SCALE: Readonly<Record<SizeWord, number>> = { small: 0.75, medium: 1, large: 1.5 };

/** Sizes whose shapes differ less than this count as the same shape. */
const SAME_SHAPE = 0.02;

/** Width over height. */
export function parseRatio(text: string | undefined): number | undefined {
  const [, width, height] =
    /^(\d+(?:\.\d+)?) *[:x/] *(\d+(?:\.\d+)?)$/i.exec(text?.trim() ?? "") ?? [];
  // Text that doesn't match gives NaN, "5:0" gives infinity and "0:5" gives 0; all of them end as
  // undefined.
  const ratio = Number(width) / Number(height);
  return Number.isFinite(ratio) && ratio > 0 ? ratio : undefined;
}

/** At least one multiple. */
export function roundTo(value: number, multiple: number): number {
  // Never gives 0: with a multiple of 64, a value of 10 becomes 64.
  return Math.max(1, Math.round(value / multiple)) * multiple;
}

/**
 * Keeps the area of a square with the scaled side while taking on the ratio. With base 1024, large
 * and 16:9, the side is 1536 and the size 2048 by 1152, before limits and rounding.
 */
export function freeSize(
  { base, min, max, multiple }: FreeSizes,
  ratio: number,
  size: SizeWord,
): ImageSize {
  const side = base * SIDE_SCALE[size];
  let width = side * Math.sqrt(ratio);
  let height = side / Math.sqrt(ratio);
  // Both sides shrink by the same factor, so the shape holds: with a maximum of 1024, 2048 by 1152
  // becomes 1024 by 576.
  const over = Math.max(width / max, height / max, 1);
  width /= over;
  height /= over;
  // Taken after the shrinking, so that it sees the sides as they are now. A minimum of 640 raises
  // that 576 to 640.
  const under = Math.max(min / width, min / height, 1);
  const rounded = (length: number) => {
    // The maximum wins over the shape: the other side would grow to about 1138 and is held at
    // 1024.
    const nearest = roundTo(Math.min(length * under, max), multiple);
    // Rounding can pass the maximum again: with a maximum of 1000 and a multiple of 64, 1000
    // rounds to 1024, so 960 is taken.
    return nearest > max ? Math.max(1, Math.floor(max / multiple)) * multiple : nearest;
  };
  return { width: rounded(width), height: rounded(height) };
}

export function fixedSize(
  sizes: readonly ImageSize[],
  ratio: number,
  size: SizeWord,
): ImageSize | undefined {
  // The logarithm makes too wide and too tall count alike: for a square, 2:1 and 1:2 are equally
  // far off.
  const distance = ({ width, height }: ImageSize) => Math.abs(Math.log(width / height / ratio));
  const least = Math.min(...sizes.map(distance));
  const area = ({ width, height }: ImageSize) => width * height;
  // Shape comes first, and the size word then chooses among the sizes of nearly the best shape.
  // The filter makes a new list, so sorting leaves the caller's untouched.
  const alike = sizes
    .filter((each) => distance(each) <= least + SAME_SHAPE)
    .sort((a, b) => area(a) - area(b));
  return ofWord(alike, size);
}

export function closestRatio(ratios: readonly string[], ratio: number): string | undefined {
  // A text that can't be read as a ratio counts as square.
  const distance = (text: string) => Math.abs(Math.log((parseRatio(text) ?? 1) / ratio));
  const least = Math.min(...ratios.map(distance));
  // The first of equally close ratios wins, and an empty list gives undefined.
  return ratios.find((text) => distance(text) === least);
}

export function sizeClass(classes: readonly string[], size: SizeWord): string | undefined {
  // A class named by the word itself goes first. Otherwise the place in the list decides, so
  // classes must run from small to large: of 1K, 2K and 4K, medium is 2K.
  return classes.find((name) => name.toLowerCase() === size) ?? ofWord(classes, size);
}

/** From a list that begins with the smallest. */
function ofWord<Item>(items: readonly Item[], size: SizeWord): Item | undefined {
  switch (size) {
    case "small":
      return items[0];
    case "medium":
      // The lower of the two middle ones when the count is even: of four items, the second. An
      // empty list gives index -1 and so undefined.
      return items[Math.floor((items.length - 1) / 2)];
    case "large":
      return items.at(-1);
  }
}
