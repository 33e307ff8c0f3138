import type {
  DetectedImageServer,
  GeneratedImage,
  ImageModelInfo,
  ImageProviderConfig,
  ImageProviderDraft,
  ImageWorkflow,
  ImageWorkflowSource,
  PersonalImageProvider,
  PersonalImageProviderDraft,
  SavedImageWorkflow,
} from "@velmora/protocol/images";
import type { ProviderStatus } from "@velmora/protocol/models";
import type { AppContract } from "@velmora/protocol/rpc/contract";
import { appError, type CallResult, type HandlerInput } from "@velmora/protocol/rpc/jsonrpc";
import { absentServices } from "../../agent/absent-services.ts";
import type { MediaPort } from "../../agent/ports.ts";
import type { MediaTool } from "../../agent/tool-services.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { Area } from "../area.ts";
import { isAdmin, isOf } from "../clients/connection.ts";
import { mediaHandlers } from "../handlers/media.ts";
import type { Services } from "../services.ts";

export interface MediaServices {
  readonly media: MediaProviders;
  readonly images: MediaMaker & Pick<MediaPort, "areaNote">;
  readonly videos: MediaMaker;
  readonly audio: MediaMaker;
  readonly mediaTrials: MediaTrials;
  readonly mediaLibrary: MediaLibrary;
}

interface CheckedProvider {
  readonly status: ProviderStatus;
  readonly models: ImageModelInfo[];
}

/** The services that make pictures, clips and sounds: the system's, and those on people's computers. */
export interface MediaProviders {
  statusList(): ProviderStatus[];
  onStatus(listener: (statuses: ProviderStatus[]) => void): () => void;
  onModels(listener: () => void): () => void;
  onPersonalModels(listener: (userId: string) => void): () => void;
  syncWithSettings(): Promise<void>;
  detect(): Promise<DetectedImageServer[]>;
  test(draft: ImageProviderDraft): Promise<CheckedProvider>;
  save(draft: ImageProviderDraft): Promise<ImageProviderConfig>;
  remove(id: string): Promise<void>;
  refresh(id?: string): Promise<ProviderStatus[]>;
  parseWorkflow(source: ImageWorkflowSource): Promise<ImageWorkflow>;
  savedWorkflows(providerId: string): Promise<SavedImageWorkflow[]>;
  /** The shared models, and with a person also that person's own. */
  listModels(userId?: string): Promise<ImageModelInfo[]>;
  personalProviders(userId: string): PersonalImageProvider[];
  /** Whether it is one of somebody's own media servers. */
  isPersonal(providerId: string): boolean;
  personalModels(userId: string): ImageModelInfo[];
  devicesChanged(userId: string): Promise<void>;
  testPersonal(
    userId: string,
    deviceId: string,
    draft: PersonalImageProviderDraft,
  ): Promise<CheckedProvider>;
  /** @param deviceId where a new provider runs; one that is known stays on its computer */
  savePersonal(
    userId: string,
    deviceId: string | null,
    draft: PersonalImageProviderDraft,
  ): Promise<PersonalImageProvider>;
  removePersonal(userId: string, id: string): Promise<void>;
  refreshPersonal(userId: string, id?: string): Promise<PersonalImageProvider[]>;
}

/** Makes one kind of media in conversations. */
export interface MediaMaker extends Pick<MediaTool, "generate"> {
  available(session: MediaSession): Promise<boolean>;
  /** The models that the session can use, in words for its own model. */
  modelList(session: MediaSession): Promise<string>;
}

export interface MediaSession extends Pick<SessionRow, "userId" | "mode"> {
  readonly temporary: boolean;
  /** The model that the person chose for this session. */
  readonly imageModel?: string;
}

/** Makes one real item, so that an admin sees whether a provider works. */
export interface MediaTrials {
  tryImage(
    draft: ImageProviderDraft,
    modelId?: string,
  ): Promise<CallResult<AppContract, "imageProviders.tryImage">>;
  trySound(
    draft: ImageProviderDraft,
    modelId?: string,
  ): Promise<CallResult<AppContract, "imageProviders.trySound">>;
}

/** What was made for a person. */
export interface MediaLibrary {
  list(
    userId: string,
    page: HandlerInput<AppContract, "generatedImages.list"> & { readonly limit: number },
  ): Promise<{ items: GeneratedImage[]; next: number | null; totalBytes: number }>;
}

const noMaker: MediaMaker = {
  available: async () => false,
  modelList: async () => "",
  generate: unavailable,
};

export const media: Area = {
  wire,
  handlers: [mediaHandlers],
  build: (): MediaServices => ({
    media: {
      statusList: () => [],
      onStatus: () => () => {},
      onModels: () => () => {},
      onPersonalModels: () => () => {},
      syncWithSettings: async () => {},
      detect: async () => [],
      test: unavailable,
      save: unavailable,
      remove: unavailable,
      refresh: async () => [],
      parseWorkflow: unavailable,
      savedWorkflows: async () => [],
      listModels: async () => [],
      personalProviders: () => [],
      isPersonal: () => false,
      personalModels: () => [],
      devicesChanged: async () => {},
      testPersonal: unavailable,
      savePersonal: unavailable,
      removePersonal: unavailable,
      refreshPersonal: async () => [],
    },
    images: { ...noMaker, areaNote: absentServices.media.areaNote },
    videos: noMaker,
    audio: noMaker,
    mediaTrials: { tryImage: unavailable, trySound: unavailable },
    mediaLibrary: { list: async () => ({ items: [], next: null, totalBytes: 0 }) },
  }),
};

function wire({ media, broadcasts, modelBroadcasts }: Services): void {
  media.onStatus((list) => broadcasts.emitWhere(isAdmin, "imageProviders.changed", list));
  media.onModels(() => modelBroadcasts.sendImageModels());
  media.onPersonalModels((userId) => modelBroadcasts.sendImageModels(isOf(userId)));
}

async function unavailable(): Promise<never> {
  throw appError("unsupported", "This Velmora can’t make pictures, clips or sounds.");
}
