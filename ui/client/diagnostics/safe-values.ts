/*
 * Reduces labels, versions, numbers and provider types to a narrow form for a text that people
 * share. A label or version outside its pattern becomes "unknown", numbers are clamped, and types
 * that the protocol doesn't list are dropped.
 */
import { ImageProviderType } from "@velmora/protocol/images";
import { ProviderType } from "@velmora/protocol/models";

/** Values as they may stand in a text that people share: what looks odd or secret is left out. */
export function safeLabel(value: string, limit = 40): string {
  const isPlain = value.length > 0 && value.length <= limit && /^[\w.+() -]+$/.test(value);
  return isPlain && !/key|token|secret|pass/i.test(value) ? value : "unknown";
}

export const safeVersion = (value: string): string =>
  /^\d{1,4}(?:\.\d{1,6}){0,3}(?:[-+][A-Za-z\d.]{1,16})?$/.test(value) ? value : "unknown";

/**
 * Infinity gives 0 and not 9999, because the finite check comes before the clamp.
 */
export const safeCount = (value: number): number =>
  Number.isFinite(value) ? Math.min(9999, Math.max(0, Math.floor(value))) : 0;

export const safeRatio = (value: number): number =>
  Number.isFinite(value) ? Math.min(16, Math.max(0, Math.round(value * 100) / 100)) : 1;

const knownTypes = new Set<string>([...ProviderType.options, ...ImageProviderType.options]);

export function formatProviderTypes(types: readonly string[]): string {
  const known = [...new Set(types)].filter((type) => knownTypes.has(type)).sort();
  return known.length > 0 ? ` (${known.join(", ")})` : "";
}

export function formatAgo(milliseconds: number): string {
  const seconds = Math.max(0, Math.round(milliseconds / 1000));
  // Units change at one and a half of the next: 89 seconds stay "89 s ago", 90 become "2 min ago"
  // and 5400 "2 h ago".
  if (seconds < 90) return `${seconds} s ago`;
  if (seconds < 5400) return `${Math.round(seconds / 60)} min ago`;
  return `${Math.round(seconds / 3600)} h ago`;
}
