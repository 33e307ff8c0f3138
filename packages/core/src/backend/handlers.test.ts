/*
 * Compares the names of the handlers with those of the contract, so a missing procedure and a
 * surplus one both fail.
 */
import { contract } from "@velmora/protocol/rpc/contract";
import { expect, test } from "vitest";
import { allHandlers } from "./create-backend.ts";
import type { Services } from "./services.ts";

test("every procedure of the contract is answered", () => {
  // Handlers are built here but not called, so an empty object will do for whichever service they
  // take.
  const anyService = new Proxy({}, { get: () => ({}) });
  const answered = Object.keys(allHandlers(anyService as Services));
  expect(answered.sort()).toEqual(Object.keys(contract.procedures).sort());
});
