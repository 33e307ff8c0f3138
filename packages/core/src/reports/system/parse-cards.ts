/** What each system's own tool says of the graphics cards. Output that can't be read has none. */
import type { ReportGpu } from "@velmora/protocol/report-diagnostics";
import { arr, num, parseJson, rec, str } from "../../loose-values.ts";

const MIB = 1024 * 1024;

export function parseNvidiaSmi(output: string): ReportGpu[] {
  return output.split("\n").flatMap((line) => {
    const [name, total, free, driver] = line.split(",").map((field) => field.trim());
    if (!name || total === undefined || free === undefined || driver === undefined) return [];
    return {
      name: name.slice(0, 200),
      vendor: "NVIDIA",
      ...bytes("vramBytes", mebibytes(total)),
      ...bytes("vramFreeBytes", mebibytes(free)),
      ...(driver && { driver: driver.slice(0, 80) }),
      source: "nvidia-smi",
    };
  });
}

export function parseSystemProfiler(output: string): ReportGpu[] {
  return arr(rec(parseJson(output)).SPDisplaysDataType).map((entry) => {
    const card = rec(entry);
    const name = str(card.sppci_model) ?? str(card._name) ?? "Graphics";
    const cores = str(card.sppci_cores) ?? num(card.sppci_cores);
    const vendor = str(card.spdisplays_vendor) ?? str(card.sppci_vendor);
    const memory = str(card.spdisplays_vram) ?? str(card.spdisplays_vram_shared) ?? "";
    const [, amount, unit = ""] = /([\d.]+)\s*(GB|MB)/i.exec(memory) ?? [];
    const unitBytes = unit.toUpperCase() === "GB" ? 1024 * MIB : MIB;
    return {
      name: `${name}${cores ? ` (${cores} cores)` : ""}`.slice(0, 200),
      ...(vendor && { vendor: vendor.replace(/^sppci_vendor_/, "").slice(0, 80) }),
      ...bytes("vramBytes", amount ? Number(amount) * unitBytes : undefined),
      source: "system_profiler",
    };
  });
}

export function parseWindowsVideo(output: string): ReportGpu[] {
  return [parseJson(output)].flat().flatMap((entry) => {
    const card = rec(entry);
    const [name, vendor, driver] = [card.Name, card.AdapterCompatibility, card.DriverVersion].map(
      str,
    );
    if (name === undefined) return [];
    return {
      name: name.slice(0, 200),
      ...(vendor && { vendor: vendor.slice(0, 80) }),
      ...(driver && { driver: driver.slice(0, 80) }),
      ...bytes("vramBytes", num(card.AdapterRAM) || undefined),
      source: "wmi",
    };
  });
}

export function parseLspci(output: string): ReportGpu[] {
  const cards = output
    .split("\n")
    .filter((line) => /"(?:VGA compatible|3D|Display) controller"/.test(line));
  return cards.map((line) => {
    const fields = [...line.matchAll(/"([^"]*)"/g)].map(([, field = ""]) => field);
    const [, vendor = "", device = ""] = fields;
    return {
      name: `${vendor} ${device}`.trim().slice(0, 200) || "Graphics",
      ...(vendor && { vendor: vendor.slice(0, 80) }),
      source: "lspci",
    };
  });
}

/** `[N/A]` is what the tool says of a figure that the card doesn't tell. */
function mebibytes(text: string): number | undefined {
  return /^\d+(?:\.\d+)?$/.test(text) ? Number(text) * MIB : undefined;
}

function bytes(
  field: "vramBytes" | "vramFreeBytes",
  value: number | undefined,
): Partial<Pick<ReportGpu, "vramBytes" | "vramFreeBytes">> {
  return value !== undefined && value >= 0 ? { [field]: value } : {};
}
