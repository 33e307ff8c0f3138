import type { ReportSystem } from "@velmora/protocol/report-diagnostics";
import { platform } from "../platform.ts";

/** "Firefox 140": the name and main version of the browser that a user agent tells. */
export function browserLabel(userAgent: string): string | null {
  const edge = /Edg\/(\d+)/.exec(userAgent);
  if (edge) return `Edge ${edge[1]}`;
  const [, name = "", version] = /(Firefox|Chrome|Version)\/(\d+)/.exec(userAgent) ?? [];
  return version ? `${name === "Version" ? "Safari" : name} ${version}` : null;
}

/** What draws this window, as far as the browser says. */
export function webglRenderer(): string | null {
  try {
    const gl = document.createElement("canvas").getContext("webgl");
    const info = gl?.getExtension("WEBGL_debug_renderer_info");
    const name: unknown = info && gl?.getParameter(info.UNMASKED_RENDERER_WEBGL);
    return typeof name === "string" && name ? name.slice(0, 200) : null;
  } catch {
    return null;
  }
}

/** What a browser can tell of its computer. */
export function browserSystemFacts(): ReportSystem {
  const { language, hardwareConcurrency: cores, userAgent } = navigator;
  const { deviceMemory: gigabytes } = navigator as { readonly deviceMemory?: number };
  const gpu = webglRenderer();
  const browser = browserLabel(userAgent);
  const { width, height } = screen;
  return {
    os: { platform, ...(language && { locale: language.slice(0, 40) }) },
    hardware: {
      ...(cores && { cpu: { model: "unknown", cores } }),
      ...(gigabytes && { memory: { totalBytes: gigabytes * 1_000_000_000 } }),
      ...(gpu && { gpus: [{ name: gpu, source: "webgl" }] }),
      displays: [{ width, height, scale: devicePixelRatio || 1 }],
    },
    runtime: browser ? { browser } : {},
  };
}
