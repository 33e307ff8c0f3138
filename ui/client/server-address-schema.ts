import { z } from "zod";

/** A server's address as people type it, with or without its scheme. */
export const SERVER_ADDRESS_SCHEMA = z
  .string()
  .trim()
  .min(1, "Enter the server’s address, like velmora.example.com or 192.168.1.20:7340.")
  .max(2048);
