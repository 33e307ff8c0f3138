/** More than any list of models or answer of a service. */
const LONGEST_JSON = 64 * 1_048_576;

/** What a service answers, as long as it comes to an end. */
export async function readJson(response: Response): Promise<unknown> {
  const bytes = await readCapped(response, LONGEST_JSON);
  if (!bytes) throw new Error("The server’s answer is too long.");
  return JSON.parse(new TextDecoder().decode(bytes));
}

/** The whole body, or null when it is longer than `max` bytes, which ends the download. */
export async function readCapped(
  response: Response,
  max: number,
): Promise<Uint8Array<ArrayBuffer> | null> {
  if (Number(response.headers.get("content-length")) > max) {
    await response.body?.cancel();
    return null;
  }
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let size = 0;
  // Leaving the loop early ends the download.
  for await (const piece of response.body ?? []) {
    size += piece.length;
    if (size > max) return null;
    pieces.push(piece);
  }
  return new Uint8Array(await new Blob(pieces).arrayBuffer());
}
