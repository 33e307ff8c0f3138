/*
 * Checks the forms that change a password or set the first one. Both share the rule for the new
 * password and the comparison with its repetition.
 */
import { Password } from "@velmora/protocol/accounts";
import { z } from "zod";

const fields = { next: Password, confirm: z.string() };
const matches = ({ next, confirm }: { next: string; confirm: string }) => next === confirm;
/**
 * The path shows the message at the repeated password, not at the form as a whole.
 */
const mismatch = { path: ["confirm"], error: "The passwords don’t match." };

export const changePasswordSchema = z
  .object({ current: z.string().min(1, "Enter your current password."), ...fields })
  .refine(matches, mismatch);

/** For a person who has no password yet. */
export const setPasswordSchema = z
  .object({ current: z.string().optional(), ...fields })
  .refine(matches, mismatch);
