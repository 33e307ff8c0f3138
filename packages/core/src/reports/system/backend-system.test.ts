/*
 * Checks what a report tells of a computer, mostly on played ones. These answer from a table of
 * programs and files, so the rules for each platform can be tested on any machine. The first test
 * alone asks the real computer and holds the result against the report's schema.
 */
import { ReportSystem } from "@velmora/protocol/report-diagnostics";
import { expect, test } from "vitest";
import { backendSystem, isInContainer, machineModel, osName } from "./backend-system.ts";
import type { Computer } from "./computer.ts";
import { GraphicsCards } from "./graphics-cards.ts";

const MIB = 1024 * 1024;

/** A computer that has these files, and programs that put this out. */
function played(
  about: Partial<Pick<Computer, "platform" | "release" | "version">>,
  found: Readonly<Record<string, string>> = {},
): Computer & { readonly asked: string[] } {
  // The played computer hands out this same array, so a test can see afterwards which programs
  // were started and how often.
  const asked: string[] = [];
  return {
    ...{ platform: "linux", release: "", version: "", asked, ...about },
    run: async (program) => {
      asked.push(program);
      return found[program] ?? "";
    },
    read: async (path) => found[path] ?? "",
    // Looks for the key and not the text, so an empty file exists too.
    exists: async (path) => path in found,
  };
}

test("this computer's facts are as a report takes them", async () => {
  const system = await backendSystem(import.meta.dirname);
  // Comparing with the parsed result also catches a fact that the schema would drop or alter.
  expect(ReportSystem.parse(system)).toEqual(system);
  expect(system.hardware.disk?.totalBytes).toBeGreaterThan(0);
  // A folder that isn't there has no disk to measure, and the key is left out rather than set to
  // undefined.
  expect((await backendSystem("/nowhere")).hardware).not.toHaveProperty("disk");
});

test.each([
  [
    { platform: "win32", release: "10.0.22631", version: "Windows 10 Pro" },
    {},
    "Windows 11 Pro (build 22631)",
  ],
  [
    { platform: "win32", release: "10.0.19045", version: "Windows 10 Pro" },
    {},
    "Windows 10 Pro (build 19045)",
  ],
  [{ platform: "darwin" }, { sw_vers: "15.2\n" }, "macOS 15.2"],
  [{ platform: "darwin" }, {}, "macOS"],
  [{}, { "/etc/os-release": 'ID=debian\nPRETTY_NAME="Debian  12"\n' }, "Debian 12"],
  [{ platform: "freebsd", version: "" }, {}, "freebsd"],
])("%j with %j is %j", async (about, found, name) => {
  expect(await osName(played(about, found))).toBe(name);
});

test("the model is the maker's, and no placeholder", async () => {
  const firmware = "/sys/devices/virtual/dmi/id";
  const model = (product: string) =>
    machineModel(
      played({}, { [`${firmware}/sys_vendor`]: "Maker\n", [`${firmware}/product_name`]: product }),
    );
  expect(await model("Book 5\n")).toBe("Maker Book 5");
  // The maker is known here, yet the placeholder in the product's name discards the whole model.
  expect(await model("To be filled by O.E.M.")).toBeUndefined();
  expect(await isInContainer(played({}, { "/proc/1/cgroup": "0::/kubepods/x" }))).toBe(true);
  expect(await isInContainer(played({}))).toBe(false);
});

/**
 * The second line has no fields and must not become a card. The memory counts in MiB: 24564 of
 * them are expected as 24564 * 1024 * 1024 bytes.
 */
const nvidia = { "nvidia-smi": "RTX 4090, 24564, [N/A], 550.1\nbroken\n" };
const rtx = { name: "RTX 4090", vendor: "NVIDIA", driver: "550.1", source: "nvidia-smi" };
const mac = JSON.stringify({
  SPDisplaysDataType: [
    { sppci_model: "Apple M3", sppci_cores: "10", spdisplays_vendor: "sppci_vendor_Apple" },
    { _name: "Radeon", spdisplays_vram: "8 GB" },
  ],
});
/**
 * A single card comes as a bare object, not in a list, and its memory is in bytes already.
 */
const windows = JSON.stringify({ Name: "Arc", AdapterCompatibility: "Intel", AdapterRAM: 5 });
/**
 * The audio device in the second line must be passed over.
 */
const lspci = `00:02.0 "VGA compatible controller" "Intel" "UHD" -r02 "Dell" "X"\n00:03.0 "Audio" "a" "b"`;

test.each([
  ["win32", { ...nvidia, "powershell.exe": windows }, [{ ...rtx, vramBytes: 24564 * MIB }]],
  [
    "win32",
    { "powershell.exe": windows },
    [{ name: "Arc", vendor: "Intel", vramBytes: 5, source: "wmi" }],
  ],
  ["linux", { lspci }, [{ name: "Intel UHD", vendor: "Intel", source: "lspci" }]],
  ["linux", { lspci: "not found" }, []],
  [
    "darwin",
    { ...nvidia, system_profiler: mac },
    [
      { name: "Apple M3 (10 cores)", vendor: "Apple", source: "system_profiler" },
      { name: "Radeon", vramBytes: 8192 * MIB, source: "system_profiler" },
      { ...rtx, vramBytes: 24564 * MIB },
    ],
  ],
])("on %s, %j gives these cards", async (platform, found, cards) => {
  // Order counts as well. On Windows the answer of nvidia-smi stands alone, while on a Mac its
  // card follows those of system_profiler.
  expect(await new GraphicsCards(played({ platform }, found)).list()).toEqual(cards);
});

test("graphics cards are asked for again after five minutes", async () => {
  let now = 0;
  const computer = played({}, nvidia);
  const cards = new GraphicsCards(computer, () => now);
  // The loop assigns the outer variable that the clock reads. At 299,999 ms the first list still
  // serves and at 300,000 it is fetched anew, which makes two runs for three calls.
  for (now of [0, 299_999, 300_000]) await cards.list();
  expect(computer.asked).toEqual(["nvidia-smi", "nvidia-smi"]);
});
