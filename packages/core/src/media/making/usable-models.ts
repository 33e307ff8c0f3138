import type { ImageCapabilities, ImageModelInfo } from "@velmora/protocol/images";
import type { MediaDeps } from "./maker-deps.ts";

/** The models of one kind that a person may use. Those that are hidden are for admins. */
export async function usableModels(
  { registry, isAdmin }: Pick<MediaDeps, "isAdmin" | "registry">,
  userId: string | null,
  makes: (capabilities: ImageCapabilities) => boolean,
): Promise<ImageModelInfo[]> {
  const admin = isAdmin(userId);
  const models = await registry.listModels(userId ?? undefined);
  return models.filter(({ capabilities, hidden }) => makes(capabilities) && (admin || !hidden));
}

/** The computer that runs a person's own model may be away. */
export const isReachable = ({ available }: ImageModelInfo) => available !== false;
