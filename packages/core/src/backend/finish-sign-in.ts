import type { Services } from "./services.ts";

/**
 * Gives a browser that came back from another service's sign-in page to whoever sent it there.
 * Answers why the sign-in failed, or null.
 * @param userId who is signed in to that browser
 */
export function finishSignIn(
  { openRouter, personalConnectors, connectors }: Services,
  params: URLSearchParams,
  userId: string | null,
): Promise<string | null> {
  if (openRouter.owns(params)) return openRouter.finish(params, userId, false);
  const owner = personalConnectors.owns(params) ? personalConnectors : connectors;
  return owner.finishSignIn(params, userId);
}
