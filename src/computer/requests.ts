/** What backends may ask, with the shape of each request. */
import { AppTier, ComputerActionItem } from "@velmora/protocol/computer";
import { z } from "zod";

/**
 * Zero and negative limits are refused, while fractions pass.
 */
const Size = z.object({ maxWidth: z.number().positive(), maxHeight: z.number().positive() });
const Ids = z.array(z.string());

/**
 * The keys are the method names, and the types below are derived from them, so a new request
 * starts here. Where a default is given, parsing fills it in: a missing `always` becomes false.
 */
export const REQUESTS = {
  "access.prepare": z.object({ names: z.array(z.string()) }),
  "access.grant": z.object({
    grants: z.array(z.object({ id: z.string(), tier: AppTier })),
    always: z.boolean().default(false),
  }),
  "access.allow": z.object({ ids: Ids }),
  "access.state": z.object({}),
  "apps.list": z.object({ query: z.string().nullish() }),
  "apps.open": z.object({ id: z.string() }),
  screenshot: z.object({
    display: z.string().nullish(),
    app: z.string().nullish(),
    size: Size,
  }),
  "control.request": z.object({}),
  "control.allow": z.object({ always: z.boolean().default(false) }),
  "control.batch": z.object({ actions: z.array(ComputerActionItem), size: Size }),
  "control.release": z.object({}),
  "turn.end": z.object({}),
  "turn.wait": z.object({ kind: z.string() }),
} as const;

export type RequestMethod = keyof typeof REQUESTS;
/**
 * The shape after parsing, so handlers see `always` as a plain boolean, never undefined.
 */
export type RequestParams<Method extends RequestMethod> = z.infer<(typeof REQUESTS)[Method]>;

/**
 * Own keys only: with `in`, inherited names such as "toString" would pass as methods.
 */
export const isRequestMethod = (method: string): method is RequestMethod =>
  Object.hasOwn(REQUESTS, method);

/** Those that see or use the computer. */
export const USES_COMPUTER: ReadonlySet<RequestMethod> = new Set([
  "screenshot",
  "apps.open",
  "control.request",
  "control.batch",
]);
