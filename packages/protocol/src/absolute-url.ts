import { z } from "zod";

/** An address with a scheme. `z.url()` refuses some that the system uses, such as claude-code://local. */
export const AbsoluteUrl = z.string().refine((text) => URL.canParse(text), "Invalid URL");
