/** Zeros that may stand between the tag and the sound. */
const MAX_PADDING = 65_536;

/** Where the sound begins, behind the tag with title and cover that a file may start with. */
export function afterId3(data: Buffer): number {
  if (data.length < 10 || data.toString("latin1", 0, 3) !== "ID3") return 0;
  const size = data.subarray(6, 10).reduce((sum, byte) => sum * 128 + (byte & 127), 0);
  const hasFooter = (data.readUInt8(5) & 0x10) !== 0;
  let at = 10 + size + (hasFooter ? 10 : 0);
  const end = Math.min(data.length, at + MAX_PADDING);
  while (at < end && data[at] === 0) at += 1;
  return at;
}
