/** A folder can't be opened, made or reached. The message is a sentence for people. */
export class WorkspaceError extends Error {
  override readonly name = "WorkspaceError";
}
