/** Takes the next sound out of what waits, in one piece; null while there are fewer samples than `least`. */
export function takePcm(
  waiting: Int16Array<ArrayBuffer>[],
  least: number,
  most: number,
): Int16Array<ArrayBuffer> | null {
  const length = waiting.reduce((sum, samples) => sum + samples.length, 0);
  if (length < least) return null;
  const joined = new Int16Array(length);
  let at = 0;
  for (const samples of waiting.splice(0)) {
    joined.set(samples, at);
    at += samples.length;
  }
  if (length > most) waiting.push(joined.subarray(most));
  return joined.subarray(0, most);
}
