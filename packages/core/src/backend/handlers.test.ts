import { contract } from "@velmora/protocol/rpc/contract";
import { expect, test } from "vitest";
import { allHandlers } from "./create-backend.ts";
import { MISSING } from "./missing-procedures.ts";
import type { Services } from "./services.ts";

test("every procedure is answered, but for the known rest", () => {
  const anyService = new Proxy({}, { get: () => ({}) });
  const answered = Object.keys(allHandlers(anyService as Services));
  const procedures = Object.keys(contract.procedures);
  expect(answered.filter((name) => !procedures.includes(name))).toEqual([]);
  expect(new Set(procedures.filter((name) => !answered.includes(name)))).toEqual(MISSING);
});
