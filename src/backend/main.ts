/** The backend of this computer: the process that the desktop shell starts, and ends. */
import { enableCompileCache } from "node:module";
import { join } from "node:path";
import { localDataDir } from "./data-dir.ts";

// The next start takes what this one has compiled, and a good part less time.
enableCompileCache(join(localDataDir(process.env), "compile-cache"));
await import("./run-backend.ts");
