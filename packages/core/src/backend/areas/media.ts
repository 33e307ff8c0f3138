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
import type { Area } from "../area.ts";
import { mediaHandlers } from "../handlers/media.ts";

export interface MediaServices {
  readonly media: MediaProviders;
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

export const media: Area = {
  handlers: [mediaHandlers],
  build: (): MediaServices => ({
    media: {
      statusList: () => [],
      detect: async () => [],
      test: unavailable,
      save: unavailable,
      remove: unavailable,
      refresh: async () => [],
      parseWorkflow: unavailable,
      savedWorkflows: async () => [],
      listModels: async () => [],
      personalProviders: () => [],
      testPersonal: unavailable,
      savePersonal: unavailable,
      removePersonal: unavailable,
      refreshPersonal: async () => [],
    },
    mediaTrials: { tryImage: unavailable, trySound: unavailable },
    mediaLibrary: { list: async () => ({ items: [], next: null, totalBytes: 0 }) },
  }),
};

async function unavailable(): Promise<never> {
  throw appError("unsupported", "This Velmora can’t make pictures, clips or sounds.");
}
