import { pipeline } from "node:stream";
import { crc32, createDeflateRaw, deflateRawSync } from "node:zlib";

export interface ZipEntry {
  /** The path inside the archive, with slashes. */
  readonly name: string;
  readonly data: Uint8Array | AsyncIterable<Uint8Array>;
  readonly compress: boolean;
}

/**
 * Makes a ZIP archive piece by piece, as it is read. Sizes and checksums follow each entry's data, so
 * nothing has to be known or held before. Past 65,534 entries or 4 GiB it becomes a ZIP64 archive.
 */
export async function* zipStream(
  entries: AsyncIterable<ZipEntry>,
  now = new Date(),
): AsyncGenerator<Uint8Array> {
  const time = dosTime(now);
  const written: WrittenEntry[] = [];
  let position = 0;
  for await (const { name, data, compress } of entries) {
    const entry = {
      ...{ name: Buffer.from(name), method: compress ? DEFLATED : STORED, time },
      ...{ offset: position, crc: 0, size: 0, packedSize: 0 },
    };
    written.push(entry);
    const header = localHeader(entry);
    yield header;
    for await (const chunk of compress ? deflated(data, entry) : measured(data, entry)) {
      entry.packedSize += chunk.length;
      yield chunk;
    }
    const descriptor = dataDescriptor(entry);
    yield descriptor;
    position += header.length + entry.packedSize + descriptor.length;
  }

  let directorySize = 0;
  for (const entry of written) {
    const header = directoryHeader(entry);
    directorySize += header.length;
    yield header;
  }
  yield endOfArchive(written.length, directorySize, position);
}

/** Most texts are short, and a stream for each would take longer than the work itself. */
const SHORT = 64 * 1024;

const STORED = 0;
const DEFLATED = 8;
/** Sizes come after the data, and names are UTF-8. */
const FLAGS = 0x0808;
const VERSION = 20;
const ZIP64_VERSION = 45;
/** These values say that the real one stands in the ZIP64 record. */
const IN_ZIP64_16 = 0xffff;
const IN_ZIP64_32 = 0xffffffff;

interface WrittenEntry {
  readonly name: Uint8Array;
  readonly method: number;
  readonly time: number;
  readonly offset: number;
  crc: number;
  size: number;
  packedSize: number;
}

async function* measured(data: ZipEntry["data"], entry: WrittenEntry): AsyncGenerator<Uint8Array> {
  for await (const chunk of data instanceof Uint8Array ? [data] : data) {
    measure(chunk, entry);
    yield chunk;
  }
}

/** Notes what the archive has to tell about the data. */
function measure(chunk: Uint8Array, entry: WrittenEntry): void {
  entry.crc = crc32(chunk, entry.crc);
  entry.size += chunk.length;
}

function deflated(
  data: ZipEntry["data"],
  entry: WrittenEntry,
): AsyncIterable<Uint8Array> | Iterable<Uint8Array> {
  if (data instanceof Uint8Array && data.length < SHORT) {
    measure(data, entry);
    return [deflateRawSync(data, { chunkSize: data.length + 64 })];
  }
  const deflate = createDeflateRaw({ level: 6 });
  // A failure of the source ends the stream that is read here with that same error.
  return pipeline(measured(data, entry), deflate, () => {});
}

const isLarge = (entry: WrittenEntry) =>
  entry.size >= IN_ZIP64_32 || entry.packedSize >= IN_ZIP64_32;

function localHeader({ name, method, time }: WrittenEntry): Buffer {
  const numbers = littleEndian(
    [4, 0x04034b50],
    [2, VERSION],
    [2, FLAGS],
    [2, method],
    [4, time],
    [4, 0], // Checksum and both sizes: they follow the data.
    [4, 0],
    [4, 0],
    [2, name.length],
    [2, 0],
  );
  return Buffer.concat([numbers, name]);
}

function dataDescriptor(entry: WrittenEntry): Buffer {
  const bytes = isLarge(entry) ? 8 : 4;
  return littleEndian(
    [4, 0x08074b50],
    [4, entry.crc],
    [bytes, entry.packedSize],
    [bytes, entry.size],
  );
}

function directoryHeader(entry: WrittenEntry): Buffer {
  const { name, method, time, crc, size, packedSize, offset } = entry;
  const isZip64 = isLarge(entry) || offset >= IN_ZIP64_32;
  const zip64 = isZip64
    ? littleEndian([2, 1], [2, 24], [8, size], [8, packedSize], [8, offset])
    : Buffer.alloc(0);
  const numbers = littleEndian(
    [4, 0x02014b50],
    [2, ZIP64_VERSION],
    [2, isZip64 ? ZIP64_VERSION : VERSION],
    [2, FLAGS],
    [2, method],
    [4, time],
    [4, crc],
    [4, isZip64 ? IN_ZIP64_32 : packedSize],
    [4, isZip64 ? IN_ZIP64_32 : size],
    [2, name.length],
    [2, zip64.length],
    [2, 0], // Comment, disk and attributes.
    [2, 0],
    [2, 0],
    [4, 0],
    [4, isZip64 ? IN_ZIP64_32 : offset],
  );
  return Buffer.concat([numbers, name, zip64]);
}

function endOfArchive(count: number, size: number, offset: number): Buffer {
  const isZip64 = count >= IN_ZIP64_16 || size >= IN_ZIP64_32 || offset >= IN_ZIP64_32;
  const shownCount = isZip64 ? IN_ZIP64_16 : count;
  const end = littleEndian(
    [4, 0x06054b50],
    [4, 0], // This disk, and the one where the directory begins.
    [2, shownCount],
    [2, shownCount],
    [4, isZip64 ? IN_ZIP64_32 : size],
    [4, isZip64 ? IN_ZIP64_32 : offset],
    [2, 0],
  );
  if (!isZip64) return end;
  const zip64End = littleEndian(
    [4, 0x06064b50],
    [8, 44], // What follows of this record.
    [2, ZIP64_VERSION],
    [2, ZIP64_VERSION],
    [8, 0],
    [8, count],
    [8, count],
    [8, size],
    [8, offset],
  );
  const locator = littleEndian([4, 0x07064b50], [4, 0], [8, offset + size], [4, 1]);
  return Buffer.concat([zip64End, locator, end]);
}

function littleEndian(...fields: readonly (readonly [bytes: 2 | 4 | 8, value: number])[]): Buffer {
  const buffer = Buffer.alloc(fields.reduce((length, [bytes]) => length + bytes, 0));
  let at = 0;
  for (const [bytes, value] of fields) {
    if (bytes === 8) buffer.writeBigUInt64LE(BigInt(value), at);
    else buffer.writeUIntLE(value, at, bytes);
    at += bytes;
  }
  return buffer;
}

/** Local time as the format has it: the date in the upper half, seconds in steps of two. */
function dosTime(date: Date): number {
  const day = ((date.getFullYear() - 1980) << 9) | ((date.getMonth() + 1) << 5) | date.getDate();
  const time = (date.getHours() << 11) | (date.getMinutes() << 5) | (date.getSeconds() >> 1);
  return day * 0x10000 + time;
}
