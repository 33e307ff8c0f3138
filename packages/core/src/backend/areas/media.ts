import type {
  DetectedImageServer,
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
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { Area } from "../area.ts";
import { isAdmin, isOf } from "../clients/connection.ts";
import { mediaHandlers } from "../handlers/media.ts";
import type { Services } from "../services.ts";

export interface MediaServices {
  readonly media: MediaProviders;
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
  }),
};

function wire({ media, broadcasts, modelBroadcasts }: Services): void {
  media.onStatus((list) => broadcasts.emitWhere(isAdmin, "imageProviders.changed", list));
  media.onModels(() => modelBroadcasts.sendImageModels());
  media.onPersonalModels((userId) => modelBroadcasts.sendImageModels(isOf(userId)));
}

export async function unavailable(): Promise<never> {
  throw appError("unsupported", "This Velmora can’t make pictures, clips or sounds.");
}
