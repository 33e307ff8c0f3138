const USUAL_RATE = 24_000;

/** Whether a service's type means bare samples, which nothing can play without a header. */
export const isPcm = (mime: string | undefined): boolean =>
  /^audio\/(?:l16|pcm|raw|x-raw)/i.test(mime ?? "");

/** The samples of a second, from a type such as "audio/L16;rate=16000". */
export const pcmRate = (mime: string | undefined): number =>
  Number(/rate=(\d{1,6})/i.exec(mime ?? "")?.[1]) || USUAL_RATE;
