import { z } from "zod";
import {
  DecideInput,
  DecideResult,
  DecisionServiceDraft,
  DecisionServiceTest,
  DecisionStatus,
} from "../../decisions.ts";
import { DictationAudio, DictationId, DictationStart, DictationStatus } from "../../dictation.ts";
import { TaskOutput } from "../../domain.ts";
import { LOOP_MAX_INTERVAL_MS } from "../../loops.ts";
import {
  ARTIFACT_STATE_MAX,
  ArtifactListItem,
  ArtifactSummary,
  ArtifactType,
  ArtifactVersion,
  FileRef,
  Project,
} from "../../workspaces.ts";
import { Empty, Id, Ok, type Procedures } from "../contract-frame.ts";
import { connectorsProcedures } from "./connectors.ts";
import { memoryProcedures } from "./memory.ts";

const InSession = z.object({ sessionId: z.string() });
const BackgroundTask = InSession.extend({ taskId: z.string() });
const ProjectFile = z.object({ projectId: z.string(), fileId: z.string() });
const ProjectName = z.string().min(1).max(120);
const ProjectDescription = z.string().max(2_000);
const OneDictation = z.object({ id: DictationId });

/** What people keep (files, projects, artifacts, memory) and the services around a conversation. */
export const libraryProcedures = {
  "tasks.output": { input: BackgroundTask.extend({ since: z.int().min(0) }), output: TaskOutput },
  "tasks.stop": { input: BackgroundTask, output: Ok },
  /** Takes the tasks that have ended off the session's list. */
  "tasks.clear": { input: InSession, output: Ok },

  /** Answers the interval that is used, which is longer than one below the shortest allowed. */
  "loops.start": {
    input: InSession.extend({
      prompt: z.string().trim().min(1).max(20_000),
      intervalMs: z.int().positive().max(LOOP_MAX_INTERVAL_MS),
    }),
    output: z.object({ taskId: z.string(), intervalMs: z.int() }),
  },
  "loops.stop": {
    /** One loop by its position among the running ones or by its id; null stops them all. */
    input: InSession.extend({ target: z.string().max(200).nullable() }),
    output: z.object({ stopped: z.int() }),
  },

  "files.upload": {
    input: z.object({
      name: z.string().min(1).max(255),
      mime: z.string().min(1).max(200),
      dataBase64: z.string().max(46_000_000),
      sessionId: z.string().optional(),
    }),
    output: FileRef,
  },
  "files.get": { input: Id, output: FileRef },
  "files.extractText": {
    input: Id,
    output: z.object({ text: z.string(), truncated: z.boolean() }),
  },

  "projects.list": {
    input: Empty,
    output: z.array(Project.extend({ fileCount: z.int(), sessionCount: z.int() })),
  },
  "projects.get": { input: Id, output: Project.extend({ files: z.array(FileRef) }) },
  "projects.create": {
    input: z.object({ name: ProjectName, description: ProjectDescription.default("") }),
    output: Project,
  },
  "projects.update": {
    input: z.object({
      id: z.string(),
      name: ProjectName.optional(),
      description: ProjectDescription.optional(),
      instructions: z.string().max(100_000).optional(),
      pinned: z.boolean().optional(),
    }),
    output: Project,
  },
  "projects.delete": { input: Id, output: Ok },
  /** Copies a file into the project; the answer is the copy. */
  "projects.addFile": { input: ProjectFile, output: FileRef },
  "projects.removeFile": { input: ProjectFile, output: Ok },

  ...connectorsProcedures,

  "artifacts.list": { input: InSession, output: z.array(ArtifactSummary) },
  "artifacts.get": {
    input: z.object({ id: z.string(), version: z.int().positive().optional() }),
    output: ArtifactSummary.extend({ content: ArtifactVersion }),
  },
  /** Keeps, as JSON text, what the person chose and entered in an artifact's page. */
  "artifacts.setState": {
    input: z.object({
      id: z.string(),
      version: z.int().positive(),
      state: z.string().max(ARTIFACT_STATE_MAX),
      /** The page's own defaults, which never replace what the person set. */
      initial: z.boolean().optional(),
    }),
    output: Ok,
  },
  "artifacts.listAll": {
    input: z.object({
      limit: z.int().positive().max(200).default(60),
      cursor: z
        .string()
        .regex(/^\d+:[\w-]+$/)
        .optional(),
      type: ArtifactType.optional(),
    }),
    output: z.object({ items: z.array(ArtifactListItem), nextCursor: z.string().nullable() }),
  },

  ...memoryProcedures,

  "dictation.status": { input: Empty, output: DictationStatus },
  /** Gets the built-in speech model ready, which downloads it the first time. */
  "dictation.prepare": { input: Empty, output: DictationStatus },
  "dictation.start": {
    input: DictationStart,
    output: z.object({ id: z.string(), live: z.boolean() }),
  },
  "dictation.audio": { input: DictationAudio, output: Ok },
  "dictation.stop": { input: OneDictation, output: z.object({ text: z.string() }) },
  "dictation.cancel": { input: OneDictation, output: Ok },

  "decisions.status": { input: Empty, output: DecisionStatus },
  "decisions.decide": { input: DecideInput, output: DecideResult },
  "decisions.testService": { input: DecisionServiceDraft, output: DecisionServiceTest },
  "decisions.saveService": { input: DecisionServiceDraft, output: DecisionStatus },
  "decisions.removeService": { input: Id, output: DecisionStatus },
  "decisions.resetComparison": { input: Empty, output: DecisionStatus },
} satisfies Procedures;
