/** Most requests of one share that run at once. */
export const SHARE_PARALLEL = 4;

/** Most requests of one share that start within a minute. */
export const SHARE_REQUESTS_PER_MINUTE = 60;
