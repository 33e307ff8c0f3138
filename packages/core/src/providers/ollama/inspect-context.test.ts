/*
 * Tests which memory figures `inspectContext` reads from GGUF metadata, when it gives up and when
 * it asks for the verbose answer, and how `hostTable` sizes the table outside GPU memory. Most
 * cases lay a few fields over the same small `llama` record, so a result that differs from `sized`
 * comes from those fields alone.
 */
import { expect, test } from "vitest";
import { hostTable } from "./host-table.ts";
import { inspectContext } from "./inspect-context.ts";

/**
 * Puts the architecture before each field, as in `llama.block_count`, since the code under test
 * looks fields up by that name.
 */
function info(architecture: string, fields: object) {
  const named = Object.entries(fields).map(([name, value]) => [`${architecture}.${name}`, value]);
  return { "general.architecture": architecture, ...Object.fromEntries(named) };
}

const llama = {
  context_length: 8192,
  block_count: 4,
  embedding_length: 1024,
  "attention.head_count": 8,
  "attention.head_count_kv": 8,
};
/**
 * With no lengths given, a head's key and value each take 1024 / 8 = 128.
 */
const sized = { trainedContext: 8192, layers: 4, kvHeads: 8, keyLength: 128, valueLength: 128 };

// Heads of [8, 4, 8, 4] add up to 24, each with 128 + 128 elements of 2 bytes. With sliding
// windows three layers of 8 heads make the 24, and one layer is left with full attention. In the
// recurrent case three layers lack attention, but the last has a feed-forward length, so two keep
// a state. An embedding of 1025 can't be divided among 8 heads.
test.each<[string, object, object | undefined]>([
  ["layers alike", {}, sized],
  [
    "own key and value lengths",
    { "attention.key_length": 64, "attention.value_length": 32 },
    { ...sized, keyLength: 64, valueLength: 32 },
  ],
  [
    "layers of different size",
    { "attention.head_count_kv": [8, 4, 8, 4] },
    { ...sized, kvBytesPerToken: 24 * 256 * 2 },
  ],
  [
    "sliding windows",
    {
      "attention.sliding_window": 512,
      "attention.sliding_window_pattern": [true, true, true, false],
      "attention.key_length_swa": 64,
    },
    { ...sized, layers: 1, window: { size: 512, kvBytesPerToken: 24 * (64 + 128) * 2 } },
  ],
  [
    "recurrent layers, of which one only feeds forward",
    {
      "attention.head_count_kv": [0, 0, 8, 0],
      "ssm.state_size": 16,
      "ssm.inner_size": 2048,
      "ssm.conv_kernel": 4,
      feed_forward_length: [0, 0, 0, 4096],
    },
    { ...sized, layers: 1, stateBytes: 2 * (16 * 2048 + 3 * (2048 + 2 * 16)) * 4 },
  ],
  [
    "short convolutions",
    { "attention.head_count_kv": [0, 0, 8, 8], "shortconv.l_cache": 3 },
    { ...sized, layers: 2, stateBytes: 2 * 2 * 1024 * 4 },
  ],
  ["a list with an entry too few", { "attention.head_count_kv": [8, 8, 8] }, undefined],
  ["more key-value heads than heads", { "attention.head_count_kv": 16 }, undefined],
  ["no head length", { embedding_length: 1025 }, undefined],
  ["no attention at all", { "attention.head_count_kv": [0, 0, 0, 0] }, undefined],
  [
    "a pattern of other things",
    {
      "attention.sliding_window": 512,
      "attention.sliding_window_pattern": [1, 1, 1, 0],
    },
    undefined,
  ],
  ["an impossible number of layers", { block_count: 2 ** 40 }, undefined],
])("sizes %s", (_, fields, metadata) => {
  const inspection = inspectContext(info("llama", { ...llama, ...fields }));
  // `toEqual` treats a key holding undefined like a missing one, so these rows pass whether or not
  // `metadata` is present.
  expect(inspection).toEqual({ architecture: "llama", metadata });
});

test("asks for the verbose answer where a list was left out", () => {
  const verbose = { architecture: "llama", needsVerbose: true };
  for (const fields of [
    { "attention.head_count_kv": null },
    { "attention.sliding_window_pattern": null },
    { feed_forward_length: null, "ssm.inner_size": 2048 },
  ]) {
    expect(inspectContext(info("llama", { ...llama, ...fields }))).toEqual(verbose);
  }
  // Without `ssm.inner_size` the feed-forward lengths have no bearing on the memory, so their
  // absence asks for nothing.
  const other = info("llama", { ...llama, feed_forward_length: null });
  expect(inspectContext(other).metadata).toEqual(sized);
  expect(inspectContext({})).toEqual({});
});

// An interval of 4 gives 48 / 4 = 12 layers; the alternating list marks 24 of 48 as recurrent and
// leaves 24. Two entries don't fit 48 blocks, and that isn't made up for by a guess.
test.each<[object, number | undefined]>([
  [{ full_attention_interval: 4 }, 12],
  [{ "attention.recurrent_layers": Array.from({ length: 48 }, (_, at) => at % 2 === 0) }, 24],
  [{ "attention.recurrent_layers": [true, false] }, undefined],
  [{}, undefined],
])("counts the attention layers of a hybrid with %j", (fields, layers) => {
  const hybrid = info("qwen35moe", { ...llama, block_count: 48, ...fields });
  expect(inspectContext(hybrid)).toEqual({
    architecture: "qwen35moe",
    metadata: layers && { ...sized, layers },
  });
});

test("knows the table that stays in system memory", () => {
  const model = info("qwen4exp", { embedding_length_per_layer_input: 256 });
  const table = (type: string, shape: unknown) => [
    { name: "token_embd.weight", type: "F16", shape: [1, 1] },
    { name: "per_layer_token_embd.weight", type, shape },
  ];
  const bytes = (262144 * 8960 * 34) / 32;
  expect(hostTable(model, table("Q8_0", [262144, 8960]))).toEqual({ bytes });
  // The next three have no size: a row that isn't a multiple of 32, an unknown type, and a product
  // beyond the safe integers.
  expect(hostTable(model, table("Q8_0", [262145, 8960]))).toEqual({});
  expect(hostTable(model, table("Q9_9", [262144, 8960]))).toEqual({});
  expect(hostTable(model, table("F32", [2 ** 40, 2 ** 40]))).toEqual({});
  expect(hostTable(model, undefined)).toEqual({ needsVerbose: true });
  expect(hostTable(info("llama", llama), undefined)).toEqual({});
});
