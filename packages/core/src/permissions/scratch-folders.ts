import { tmpdir } from "node:os";

/** System folders whose contents are disposable. */
const SCRATCH_DIRS: readonly string[] = [
  "/tmp",
  "/private/tmp",
  "/var/tmp",
  "/private/var/tmp",
  "/var/folders",
  "/private/var/folders",
];

/** With the temporary folder of the computer that the backend runs on. */
export const SCRATCH_FOLDERS: readonly string[] = [...SCRATCH_DIRS, tmpdir()];
