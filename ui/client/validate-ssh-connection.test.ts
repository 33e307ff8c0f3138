/*
 * Checks how typed texts become a connection's input, and which message each bad field gets.
 */
import { expect, test } from "vitest";
import { validateSshConnection } from "./validate-ssh-connection.ts";

/**
 * The stray spaces matter: they are trimmed from the name and folder, and a key path of only
 * spaces counts as empty.
 */
const typed = { name: " Work ", host: "ada@build", port: "", keyPath: " ", folder: "~/projects " };

test("empty texts leave the choice to ssh", () => {
  expect(validateSshConnection(typed)).toEqual({
    errors: {},
    input: { name: "Work", host: "ada@build", port: null, keyPath: null, folder: "~/projects" },
  });
  expect(validateSshConnection({ ...typed, port: "2222" }).input?.port).toBe(2222);
});

test("each field tells what is wrong with it", () => {
  const { errors, input } = validateSshConnection({ ...typed, name: "", host: "-oX", port: "22a" });
  // One bad field is enough to withhold the input.
  expect(input).toBeUndefined();
  expect(errors).toEqual({
    name: "Give the connection a name.",
    host: "Use user@hostname or a host from ~/.ssh/config.",
    port: "Use a port number, or leave it empty.",
  });
});
