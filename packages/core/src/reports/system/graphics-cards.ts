import type { ReportGpu } from "@velmora/protocol/report-diagnostics";
import type { Computer } from "./computer.ts";
import {
  parseLspci,
  parseNvidiaSmi,
  parseSystemProfiler,
  parseWindowsVideo,
} from "./parse-cards.ts";

const FRESH_MS = 5 * 60_000;
const MAX_CARDS = 16;

const NVIDIA_QUERY = [
  "--query-gpu=name,memory.total,memory.free,driver_version",
  "--format=csv,noheader,nounits",
];
const WINDOWS_QUERY =
  "Get-CimInstance Win32_VideoController | Select-Object Name,AdapterCompatibility,DriverVersion,AdapterRAM | ConvertTo-Json -Compress";

/** Asking for them takes a second or more on some systems, so the answer is kept for a while. */
export class GraphicsCards {
  readonly #computer: Computer;
  readonly #now: () => number;
  #found: { readonly at: number; readonly cards: ReportGpu[] } | undefined;

  constructor(computer: Computer, now: () => number = Date.now) {
    this.#computer = computer;
    this.#now = now;
  }

  async list(): Promise<ReportGpu[]> {
    if (this.#found && this.#now() - this.#found.at < FRESH_MS) return this.#found.cards;
    const cards = (await this.#ask()).slice(0, MAX_CARDS);
    this.#found = { at: this.#now(), cards };
    return cards;
  }

  async #ask(): Promise<ReportGpu[]> {
    const computer = this.#computer;
    const nvidia = parseNvidiaSmi(await computer.run("nvidia-smi", NVIDIA_QUERY));
    if (computer.platform === "darwin") {
      const args = ["SPDisplaysDataType", "-json"];
      return [...parseSystemProfiler(await computer.run("system_profiler", args)), ...nvidia];
    }
    if (nvidia.length > 0) return nvidia;
    if (computer.platform === "win32") {
      const args = ["-NoProfile", "-NonInteractive", "-Command", WINDOWS_QUERY];
      return parseWindowsVideo(await computer.run("powershell.exe", args));
    }
    if (computer.platform === "linux")
      return parseLspci(await computer.run("lspci", ["-mm"], 3000));
    return [];
  }
}
