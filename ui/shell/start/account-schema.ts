import { Password, Username } from "@velmora/protocol/accounts";
import { z } from "zod";

export const personNameSchema = z.string().trim().min(1, "Enter your name.").max(80);

export const accountSchema = z.object({
  username: Username,
  name: personNameSchema,
  password: Password,
  setupToken: z.string().optional(),
});

/** For a server's first account: only who reads the server's log may create it. */
export const firstAccountSchema = accountSchema.extend({
  setupToken: z.string().trim().min(1, "Enter the setup token from the server log."),
});
