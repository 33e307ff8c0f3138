/**
 * Where each window begins. Nothing is ever served there, so that no page loads before the window has
 * its bridge.
 */
export const beginning = (origin: string) => `${origin}/opening`;
