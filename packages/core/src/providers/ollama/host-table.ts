/*
 * Works out how many bytes of a model's weights stay outside GPU memory. The architecture and one
 * metadata field decide whether there is such a table; its tensor is then looked up by name and
 * sized from its type and shape. An empty record means no table, `needsVerbose` that the tensor
 * list is lacking.
 */
import { isRecord, str } from "../../loose-values.ts";
import { asCount } from "./gguf-values.ts";

/** Architectures whose table of each layer's tokens stays in system memory. */
const HOST_TABLE_ARCHITECTURES: ReadonlySet<string> = new Set(["qwen4exp"]);
const HOST_TABLE_TENSOR = "per_layer_token_embd.weight";

/** How the tensor types are stored: bytes and elements of one block. */
const TENSOR_BLOCKS: ReadonlyMap<unknown, readonly [bytes: number, elements: number]> = new Map([
  ["F32", [4, 1]],
  ["F16", [2, 1]],
  ["BF16", [2, 1]],
  ["Q4_0", [18, 32]],
  ["Q4_1", [20, 32]],
  ["Q5_0", [22, 32]],
  ["Q5_1", [24, 32]],
  ["Q8_0", [34, 32]],
  ["Q2_K", [84, 256]],
  ["Q3_K", [110, 256]],
  ["Q4_K", [144, 256]],
  ["Q5_K", [176, 256]],
  ["Q6_K", [210, 256]],
]);

/** The part of a model's weights that takes no GPU memory. */
export function hostTable(
  modelInfo: unknown,
  tensors: unknown,
): { readonly bytes?: number | undefined; readonly needsVerbose?: true } {
  const info = isRecord(modelInfo) ? modelInfo : {};
  const architecture = str(info["general.architecture"]) ?? "";
  const hasTable =
    HOST_TABLE_ARCHITECTURES.has(architecture) &&
    info[`${architecture}.embedding_length_per_layer_input`] !== undefined;
  if (!hasTable) return {};
  if (!Array.isArray(tensors)) return { needsVerbose: true };
  const table = tensors.filter(isRecord).find(({ name }) => name === HOST_TABLE_TENSOR);
  return { bytes: table && tensorBytes(table.type, table.shape) };
}

function tensorBytes(type: unknown, shape: unknown): number | undefined {
  const block = TENSOR_BLOCKS.get(type);
  if (!block || !Array.isArray(shape)) return undefined;
  const [bytes, elements] = block;
  const sizes = shape.map(asCount).filter((size) => size !== undefined);
  const [first] = sizes;
  // Rows consist of whole blocks: for Q8_0 a first size of 262144 makes 8192 blocks, while 262145
  // gives no result. A size that `asCount` turned down shortens the list.
  if (!first || sizes.length < shape.length || first % elements !== 0) return undefined;
  // Starting at `1 / elements` counts blocks instead of elements: Q4_0 with [64, 10] gives 20
  // blocks, so 360 bytes.
  const blocks = sizes.reduce((product, size) => product * size, 1 / elements);
  return asCount(blocks * bytes);
}
