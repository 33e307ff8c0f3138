/** The computer that this process runs on, as a report tells of it. */
import { statfs } from "node:fs/promises";
import { arch, availableParallelism, cpus, freemem, totalmem } from "node:os";
import type { ReportSystem } from "@velmora/protocol/report-diagnostics";
import { type Computer, cleaned, thisComputer } from "./computer.ts";
import { GraphicsCards } from "./graphics-cards.ts";

/**
 * One for the whole process, because it remembers its list for a while. A new one for each report
 * would start the programs every time.
 */
const graphicsCards = new GraphicsCards(thisComputer);

/**
 * Gathers the slow facts side by side, so the wait is that of the slowest and not the sum. Facts
 * that couldn't be found are left out by the conditional spreads, so no key stands there with
 * undefined.
 */
export async function backendSystem(dataDir: string): Promise<ReportSystem> {
  const [name, model, gpus, disk, container] = await Promise.all([
    osName(thisComputer),
    machineModel(thisComputer),
    graphicsCards.list(),
    diskOf(dataDir),
    isInContainer(thisComputer),
  ]);
  const { locale } = Intl.DateTimeFormat().resolvedOptions();
  const { node, electron, chrome } = process.versions;
  const cpu = processor();
  return {
    os: {
      platform: thisComputer.platform,
      name,
      release: thisComputer.release.slice(0, 80),
      arch: arch(),
      ...(locale && { locale: locale.slice(0, 40) }),
    },
    hardware: {
      ...(model && { model }),
      ...(cpu && { cpu }),
      memory: { totalBytes: totalmem(), freeBytes: freemem() },
      ...(gpus.length > 0 && { gpus }),
      ...(disk && { disk }),
    },
    // The last two only within the desktop app.
    runtime: { node, ...(electron && { electron }), ...(chrome && { chrome }) },
    ...(container && { container }),
    uptimeSeconds: Math.round(process.uptime()),
  };
}

/**
 * Every platform has a name to fall back on, so the result is never empty even when a program or
 * file gives nothing.
 */
export async function osName({ platform, release, version, run, read }: Computer): Promise<string> {
  switch (platform) {
    case "darwin": {
      const product = cleaned(await run("sw_vers", ["-productVersion"], 2000), 100);
      return product ? `macOS ${product}` : "macOS";
    }
    case "win32": {
      // "10.0.22631" gives 22631. A release without a third number gives 0, and then no build is
      // shown.
      const build = Number(release.split(".")[2]) || 0;
      // Windows 11 still calls itself 10.
      const name = build >= 22_000 ? version.replace(/^Windows 10/, "Windows 11") : version;
      const known = cleaned(name, 90) ?? "Windows";
      return build > 0 ? `${known} (build ${build})` : known;
    }
    case "linux": {
      // The "m" flag lets the line stand anywhere in the file. PRETTY_NAME="Debian  12" loses its
      // quotes, and cleaning makes the two spaces one.
      const [, name = ""] = /^PRETTY_NAME=(.*)$/m.exec(await read("/etc/os-release")) ?? [];
      return cleaned(name.replaceAll(/["']/g, ""), 120) ?? "Linux";
    }
    default:
      return cleaned(version, 120) ?? platform;
  }
}

/**
 * Knows an answer for macOS and Linux only; elsewhere the model is undefined and the report goes
 * without it.
 */
export async function machineModel({ platform, run, read }: Computer): Promise<string | undefined> {
  if (platform === "darwin") return cleaned(await run("sysctl", ["-n", "hw.model"], 2000), 80);
  if (platform !== "linux") return undefined;
  const firmware = "/sys/devices/virtual/dmi/id";
  const maker = cleaned(await read(`${firmware}/sys_vendor`), 40);
  const product = cleaned(await read(`${firmware}/product_name`), 60);
  // A missing half leaves no stray space. If both are missing the text is empty, which cleaning
  // turns into undefined.
  const model = [maker, product].filter((part) => part !== undefined).join(" ");
  const isPlaceholder = /to be filled|default string|system product name/i.test(model);
  return isPlaceholder ? undefined : cleaned(model, 80);
}

export async function isInContainer({ platform, read, exists }: Computer): Promise<boolean> {
  if (platform !== "linux") return false;
  // The marker files of Docker and Podman settle it; only without them are the names of the
  // process's control groups searched.
  if ((await exists("/.dockerenv")) || (await exists("/run/.containerenv"))) return true;
  return /docker|kubepods|containerd|libpod/.test(await read("/proc/1/cgroup"));
}

function processor(): NonNullable<ReportSystem["hardware"]["cpu"]> | undefined {
  // The list can be empty where the system doesn't tell, and then the report has no processor.
  const [first] = cpus();
  if (!first) return undefined;
  const { speed } = first;
  return {
    model: cleaned(first.model) ?? "unknown",
    cores: availableParallelism(),
    ...(speed > 0 && { speedMHz: speed }),
  };
}

async function diskOf(folder: string) {
  try {
    // "bavail" counts the blocks that an ordinary user may still fill, which can be fewer than all
    // free ones. Blocks times their size gives bytes.
    const { blocks, bavail, bsize } = await statfs(folder);
    return { totalBytes: blocks * bsize, freeBytes: bavail * bsize };
  } catch {
    return undefined;
  }
}
