import { z } from "zod";

/** How a server's name may look, for people who have yet to type theirs. */
export const EXAMPLE_SERVER_HOST = "velmora.example.com";

/** A server's address as people type it, with or without its scheme. */
export const SERVER_ADDRESS_SCHEMA = z
  .string()
  .trim()
  .min(1, `Enter the server’s address, for example ${EXAMPLE_SERVER_HOST} or 192.168.1.20:7340.`)
  .max(2048);
