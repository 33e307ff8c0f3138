const fence = /^ {0,3}(?:```|~~~)/;
const wholeLineMath = /^( {0,3})\$\$([^$]+)\$\$[ \t]*$/;

/** Puts math that fills a line on lines of its own, which is how the markdown parser knows a block. */
export function splitBlockMath(text: string): string {
  if (!text.includes("$$")) return text;
  let inCode = false;
  const lines = text.split("\n").map((line) => {
    if (fence.test(line)) inCode = !inCode;
    const math = inCode ? undefined : wholeLineMath.exec(line)?.[2];
    return math === undefined ? line : `$$\n${math}\n$$`;
  });
  return lines.join("\n");
}
