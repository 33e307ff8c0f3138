/** What hosted services charge for their media models, in US dollars, by model id. */
import type { ImagePrice } from "@velmora/protocol/images";

/**
 * The order matters: the first pattern that matches decides, so a narrower one has to stand above
 * a wider one that also matches its names.
 */
type PriceList = readonly (readonly [modelId: RegExp, price: ImagePrice])[];

export const listImagePrice = (modelId: string) => find(IMAGE_PRICES, modelId);
export const listVideoPrice = (modelId: string) => find(VIDEO_PRICES, modelId);
export const listAudioPrice = (modelId: string) => find(AUDIO_PRICES, modelId);

/**
 * Gives undefined for a model that no pattern knows, which leaves its cost unknown instead of
 * zero.
 */
const find = (list: PriceList, modelId: string): ImagePrice | undefined =>
  list.find(([pattern]) => pattern.test(modelId))?.[1];

/** Per million tokens, and for each size what it mostly comes to. */
const gptImage = (input: number, output: number, square?: number, oblong?: number): ImagePrice => ({
  input,
  output,
  ...(square &&
    oblong && { bySize: { "1024x1024": square, "1024x1536": oblong, "1536x1024": oblong } }),
});

/**
 * If gpt-image-2 stood first, gpt-image-2.5 would match it and get its prices by size. Patterns
 * that end in $ accept the whole name only, so a new variant gets no price until it has a line.
 * The keys of bySize are either pixels, like 1024x1024, or a size class, like 1K, and imageCost
 * looks for them in that order.
 */
const IMAGE_PRICES: PriceList = [
  [/^gpt-image-2\.5/, gptImage(5, 30)],
  [/^gpt-image-2/, gptImage(5, 30, 0.053, 0.041)],
  [/^(?:gpt-image-1\.5|chatgpt-image-latest)/, gptImage(5, 32, 0.034, 0.05)],
  [/^gpt-image-1-mini/, gptImage(2, 8, 0.011, 0.015)],
  [/^gemini-nano-banana-2\.1/, { bySize: { "1K": 0.0336, "2K": 0.0504 } }],
  [/^gemini-3\.1-flash-lite-image/, { bySize: { "1K": 0.0336 } }],
  [/^gemini-3\.1-flash-image/, { bySize: { "512": 0.045, "1K": 0.067, "2K": 0.101 } }],
  [/^gemini-3-pro-image/, { bySize: { "1K": 0.134, "2K": 0.134 } }],
  [/^gemini-2\.5-flash-image/, { perImage: 0.039 }],
  [/^grok-imagine-image-2/, { perImage: 0.04 }],
  [/^grok-imagine-image/, { perImage: 0.02 }],
  [/^recraftv4_1_flash/, { perImage: 0.007 }],
  [/^recraftv4_1(?:_utility)?$/, { perImage: 0.035 }],
  [/^recraftv[43]$/, { perImage: 0.04 }],
  [/^recraftv2$/, { perImage: 0.022 }],
  [/^stable-image-ultra/, { perImage: 0.08 }],
  [/^stable-image-core/, { perImage: 0.03 }],
  [/^sd3\.5-large-turbo/, { perImage: 0.04 }],
  [/^sd3\.5-large/, { perImage: 0.065 }],
  [/^sd3\.5-medium/, { perImage: 0.035 }],
  [/^black-forest-labs\/FLUX\.1(?:\.1-pro|-kontext-pro)/, { perMegapixel: 0.04 }],
  [/^black-forest-labs\/FLUX\.1-kontext-max/, { perMegapixel: 0.08 }],
];

/**
 * The keys of bySecond are resolutions, which videoCost compares regardless of case. The wan
 * pattern demands a slash or the end after the version, so it takes wan-3 and wan-3.0/x but not
 * wan-30.
 */
const VIDEO_PRICES: PriceList = [
  [/^grok-imagine-video-1\.5-lite/, { perSecond: 0.02 }],
  [/^grok-imagine-video-1\.5/, { perSecond: 0.08 }],
  [/^grok-imagine-video/, { perSecond: 0.05 }],
  [/^(?:kling\/v4\/|kwaivgi\/kling-v4\.0)/, { bySecond: { "720p": 0.157, "1080p": 0.235 } }],
  [/^alibaba\/wan-3(?:\.0)?(?:\/|$)/, { bySecond: { "480p": 0.05, "720p": 0.1, "1080p": 0.2 } }],
  [
    /^lightricks\/ltx-2\.5\/(?:.*\/)?fast$/,
    { bySecond: { "720p": 0.09, "1080p": 0.13, "1440p": 0.19, "2160p": 0.3 } },
  ],
  [
    /^google\/gemini-omni-flash\/v1\.1\//,
    { bySecond: { "360p": 0.03, "720p": 0.1, "1080p": 0.15, "4k": 0.3 } },
  ],
  [/^gemini-omni/, { bySecond: { "720p": 0.1 } }],
];

/**
 * tts-1-hd also matches the pattern for tts-1, which would halve its price if it came first. A
 * price per second needs the length of the sound, whereas one per million characters needs the
 * length of the text.
 */
const AUDIO_PRICES: PriceList = [
  [/^tts-1-hd/, { perMillionChars: 30 }],
  [/^tts-1/, { perMillionChars: 15 }],
  [/^gpt-4o-mini-tts/, { perSecond: 0.00025 }],
];
