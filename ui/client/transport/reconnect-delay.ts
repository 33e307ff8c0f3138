/** How long to wait before the next try to connect, the first being attempt 0. */
export const reconnectDelay = (attempt: number) => Math.min(10_000, 250 * 2 ** attempt);
