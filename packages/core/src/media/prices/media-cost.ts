/*
 * Turns a price and the measures of a result into US dollars. Each function tries the most
 * specific price first and answers undefined when the price or a needed measure is missing, so
 * callers can tell unknown from free.
 */
import type { ImagePrice, ImageSize } from "@velmora/protocol/images";

/** The price of one picture in US dollars; undefined when the price doesn't say. */
export function imageCost(
  price: ImagePrice,
  { width, height, sizeClass }: Partial<ImageSize> & { readonly sizeClass?: string | undefined },
): number | undefined {
  // Exact pixels go before the size class, and both before the general prices below.
  const exact = width && height ? price.bySize?.[`${width}x${height}`] : undefined;
  const bySize = exact ?? (sizeClass ? price.bySize?.[sizeClass] : undefined);
  if (bySize) return bySize;
  if (price.perImage !== undefined) return price.perImage;
  if (price.perMegapixel === undefined || !width || !height) return undefined;
  return (price.perMegapixel * width * height) / 1_000_000;
}

export function videoCost(
  price: ImagePrice,
  seconds: number,
  resolution?: string,
): number | undefined {
  // Services differ in how they write a resolution: 720P has to find the entry 720p.
  const wanted = resolution?.toLowerCase();
  const named = Object.entries(price.bySecond ?? {}).find(
    ([name]) => name.toLowerCase() === wanted,
  );
  const perSecond = named?.[1] ?? price.perSecond;
  return perSecond === undefined ? undefined : toMicros(perSecond * seconds);
}

/** @param chars how many were read out */
export function audioCost(
  { perMillionChars, perSecond }: ImagePrice,
  { chars, seconds }: { readonly chars?: number; readonly seconds?: number },
): number | undefined {
  if (perMillionChars !== undefined && chars !== undefined) {
    return toMicros((perMillionChars * chars) / 1_000_000);
  }
  if (perSecond === undefined || seconds === undefined) return undefined;
  return toMicros(perSecond * seconds);
}

/**
 * Rounds to a millionth of a dollar, which removes floating-point residue: 0.1 × 3 is
 * 0.30000000000000004 and becomes 0.3.
 */
const toMicros = (dollars: number) => Math.round(dollars * 1_000_000) / 1_000_000;
