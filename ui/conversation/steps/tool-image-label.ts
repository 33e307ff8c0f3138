import { capitalized } from "./summarize-tool-calls.ts";

const saved: Readonly<Record<string, string>> = {
  SaveImage: "Saved image",
  SaveVideo: "Saved video",
  SaveAudio: "Saved sound",
};

/** What a picture is called by the tool that it came from. */
export function toolImageLabel(name: string): string {
  if (name === "ComputerAction" || /screenshot/i.test(name)) return "Screenshot";
  if (Object.hasOwn(saved, name)) return saved[name] ?? "";
  const own = name.startsWith("mcp__") ? name.slice(name.lastIndexOf("__") + 2) : name;
  return capitalized(own.replace(/[_-]+/g, " ").trim());
}
