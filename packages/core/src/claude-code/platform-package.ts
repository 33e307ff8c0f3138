const PREFIX = "@anthropic-ai/claude-code";

/** The npm package with the program for a kind of computer; undefined where none is published. */
export function platformPackage(platform: string, arch: string, musl: boolean): string | undefined {
  if (!["darwin", "win32", "linux"].includes(platform)) return undefined;
  if (!["x64", "arm64"].includes(arch)) return undefined;
  return `${PREFIX}-${platform}-${arch}${platform === "linux" && musl ? "-musl" : ""}`;
}

/** Whether this computer's C library is musl, for which programs are built separately. */
export function isMusl(platform: string = process.platform): boolean {
  if (platform !== "linux") return false;
  // Or it would look up the name of every connected client, and everybody would wait for that.
  Object.assign(process.report, { excludeNetwork: true });
  const report = process.report.getReport() as { header?: { glibcVersionRuntime?: string } };
  return !report.header?.glibcVersionRuntime;
}
