import { ArtifactChip } from "../artifacts/artifact-chip.tsx";
import { InlineVisualFrame } from "../artifacts/inline-visual-frame.tsx";
import { ImageGenerationCard } from "../media/image/image-generation-card.tsx";
import { PlainCard } from "./plain-card.tsx";
import type { MediaCardProps, TurnCards } from "./turn-cards.ts";

const MediaCard = ({ step }: MediaCardProps) => <PlainCard call={step.call} result={step.result} />;

export const turnCards: TurnCards = {
  visual: InlineVisualFrame,
  artifact: ArtifactChip,
  image: ImageGenerationCard,
  video: MediaCard,
  audio: MediaCard,
};
