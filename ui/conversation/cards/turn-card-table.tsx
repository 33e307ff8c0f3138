/*
 * Binds each kind of card in `TurnCards` to the component that draws it; through the type, a
 * missing kind or a component with unfitting props fails to compile.
 */
import { ArtifactChip } from "../artifacts/artifact-chip.tsx";
import { InlineVisualFrame } from "../artifacts/inline-visual-frame.tsx";
import { ImageGenerationCard } from "../media/image/image-generation-card.tsx";
import { SoundGenerationCard } from "../media/sound/sound-generation-card.tsx";
import { VideoResult } from "../media/video/video-result.tsx";
import type { TurnCards } from "./turn-cards.ts";

export const turnCards: TurnCards = {
  visual: InlineVisualFrame,
  artifact: ArtifactChip,
  image: ImageGenerationCard,
  video: VideoResult,
  audio: SoundGenerationCard,
};
