/**
 * Loaded ahead of a process's own file (`node --import`), and handed on to the processes that it
 * forks: from the second start on, Node.js takes the sources compiled and without their types from
 * disk. Plain JavaScript, since one TypeScript file before this would load the whole type stripper.
 */
import { enableCompileCache } from "node:module";
import { join } from "node:path";

// Not in the system's temporary folder, where other people of the computer could lay code ready.
enableCompileCache(join(import.meta.dirname, "../node_modules/.cache/node"));
