/** A person's own model servers: they answer only while their computer is connected and lends them. */
import { z } from "zod";
import { PersonalProviderId, PersonalProviderType, ProviderStatus } from "./models.ts";
import { ProviderConfig } from "./settings.ts";

export const PersonalProvider = z.object({
  id: PersonalProviderId,
  type: PersonalProviderType,
  name: z.string(),
  /** As seen from its computer. */
  baseUrl: z.string(),
  enabled: z.boolean(),
  deviceId: z.string(),
  deviceName: z.string(),
  /** Its computer is connected and lends the server right now. */
  online: z.boolean(),
  hasKey: z.boolean(),
  status: ProviderStatus.optional(),
  createdAt: z.number(),
  ...ProviderConfig.pick({ parallelRequests: true, modelsAtOnce: true, vramGiB: true }).shape,
});
export type PersonalProvider = z.infer<typeof PersonalProvider>;

/** The device platforms whose models are used on the device itself only. */
export const DEVICE_ONLY_PLATFORMS: readonly string[] = ["ios"];

export function isDeviceOnlyPlatform(platform: string | null | undefined): boolean {
  return !!platform && DEVICE_ONLY_PLATFORMS.includes(platform);
}
