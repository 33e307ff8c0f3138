/*
 * Lists the settings entries for model providers, media generation, text models and decision
 * models, one `rowsOfPage` call for each of the four pages. The results are spread into a single
 * flat array in the order of the calls. Entries about video or sound carry
 * `videoGenerationAvailable` or `audioGenerationAvailable` as their `available` value; the
 * reference is passed on without being called here. Entries about images, text models and
 * decisions carry no condition. A new video or sound entry therefore needs its condition written
 * out, as nothing is derived from its id or its neighbours.
 */
import { audioGenerationAvailable, videoGenerationAvailable } from "../../client/app-info.ts";
import { rowsOfPage } from "./setting-index-row.ts";

/**
 * The id prefix doesn't tell the page: "image-providers" holds ids starting with "imageProviders",
 * "imageModels", "models.defaults" and "imageGeneration", while "models.defaults.chat" and
 * "models.defaults.small" are under "models". Video and sound limits also share the
 * "imageGeneration" prefix with images. Example: of the 21 entries passed for "image-providers",
 * five depend on video and seven on audio, so with both unavailable nine have no condition against
 * them. The four "models.aliases" entries have no description and identical keywords, so "alias"
 * fits all four and just the label and id tell them apart.
 */
export const modelRows = [
  ...rowsOfPage("providers", [
    {
      id: "providers.detect",
      label: "Detected on this machine",
      description: "Local servers on their default ports and API keys in the environment.",
      keywords: ["ollama", "llama.cpp", "lm studio", "local", "api key", "environment"],
    },
    {
      id: "providers.add",
      label: "Add provider",
      description:
        "Connect Ollama, llama.cpp, LM Studio, Anthropic, OpenAI, Mistral, GitHub Copilot, OpenRouter, a ChatGPT or Mistral Vibe plan or any OpenAI-compatible endpoint.",
      keywords: [
        "ollama",
        "llama.cpp",
        "lm studio",
        "anthropic",
        "openai",
        "mistral",
        "copilot",
        "openrouter",
        "endpoint",
        "api key",
      ],
    },
  ]),
  ...rowsOfPage("image-providers", [
    {
      id: "imageProviders.detect",
      label: "Found on this computer",
      description: "Image and sound servers answering on their default ports here.",
      keywords: ["comfyui", "forge", "kokoro", "local", "scan"],
    },
    {
      id: "imageProviders.list",
      label: "Image, video and audio providers",
      description:
        "Where images, videos and sounds are made, separate from the providers of text models.",
      keywords: ["comfyui", "generate", "services", "media"],
    },
    {
      id: "imageProviders.add",
      label: "Add image, video or audio provider",
      description:
        "Connect a local server such as ComfyUI, Forge or Kokoro, a cloud service such as OpenAI, Google Gemini or ElevenLabs, or a service with many models such as OpenRouter or fal.ai. The video and audio ones are listed with their own names.",
      keywords: [
        "comfyui",
        "forge",
        "kokoro",
        "openai",
        "gemini",
        "elevenlabs",
        "openrouter",
        "fal.ai",
        "api key",
      ],
    },
    {
      id: "imageModels.list",
      label: "Image, video and audio models",
      description:
        "Hide models, mark favorites, say what each is good at and set its steps, guidance, sampler and scheduler, for video its usual length, frame rate and resolution, or for sound its usual voice and length. The text model reads the description when it chooses.",
      keywords: ["steps", "guidance", "sampler", "scheduler", "voice", "media"],
    },
    {
      id: "models.defaults.image",
      label: "Default image model for everyone",
      description: "What makes images unless a person or a conversation chooses another.",
      keywords: ["picture", "organization default", "media"],
    },
    {
      id: "models.defaults.video",
      label: "Default video model for everyone",
      description: "What makes videos unless a person chooses another or names one when they ask.",
      keywords: ["clip", "organization default", "media"],
      available: videoGenerationAvailable,
    },
    {
      id: "models.defaults.speech",
      label: "Default speech model for everyone",
      description:
        "What reads text aloud unless a person chooses another or names one when they ask.",
      keywords: ["text to speech", "tts", "voice", "organization default"],
      available: audioGenerationAvailable,
    },
    {
      id: "models.defaults.music",
      label: "Default music model for everyone",
      description: "What makes music unless a person chooses another or names one when they ask.",
      keywords: ["song", "organization default", "media"],
      available: audioGenerationAvailable,
    },
    {
      id: "models.defaults.sound",
      label: "Default sound effects model for everyone",
      description:
        "What makes sound effects unless a person chooses another or names one when they ask.",
      keywords: ["sfx", "noise", "organization default", "media"],
      available: audioGenerationAvailable,
    },
    {
      id: "imageGeneration.enabled",
      label: "Let models make images",
      description: "Off: conversations don’t get the tool, whichever providers are set up.",
      keywords: ["image generation", "pictures", "tool", "turn off"],
    },
    {
      id: "imageGeneration.maxImagesPerTurn",
      label: "Images per turn",
      description: "How many images one reply can make, so text on a web page can’t run up a bill.",
      keywords: ["limit", "image generation", "reply"],
    },
    {
      id: "imageGeneration.maxImagesPerUserPerDay",
      label: "Images per person per day",
      description: "Counted across all of a person’s conversations, including deleted ones.",
      keywords: ["limit", "quota", "image generation", "daily"],
    },
    {
      id: "imageGeneration.maxSpendPerUserPerDayUsd",
      label: "Spend per person per day",
      description: "Counts images with a known or estimated cost. Local servers cost nothing here.",
      keywords: ["limit", "budget", "cost", "dollars", "image generation"],
    },
    {
      id: "imageGeneration.videoEnabled",
      label: "Let models make videos",
      description:
        "Off: conversations don’t get the video tool, whichever providers are set up. Images are not affected.",
      keywords: ["generation", "clips", "tool", "turn off"],
      available: videoGenerationAvailable,
    },
    {
      id: "imageGeneration.maxVideosPerTurn",
      label: "Videos per turn",
      description:
        "How many videos one reply can make. A video takes minutes and costs far more than an image, so the default is 2.",
      keywords: ["limit", "generation", "reply"],
      available: videoGenerationAvailable,
    },
    {
      id: "imageGeneration.maxVideosPerUserPerDay",
      label: "Videos per person per day",
      description: "Counted across all of a person’s conversations, including deleted ones.",
      keywords: ["limit", "quota", "generation", "daily"],
      available: videoGenerationAvailable,
    },
    {
      id: "imageGeneration.maxVideoSpendPerUserPerDayUsd",
      label: "Video spend per person per day",
      description: "Counts videos with a known or estimated cost. Local servers cost nothing here.",
      keywords: ["limit", "budget", "cost", "dollars"],
      available: videoGenerationAvailable,
    },
    {
      id: "imageGeneration.audioEnabled",
      label: "Let models make sounds",
      description:
        "Off: conversations don’t get the sound tool, whichever providers are set up. Images and videos are not affected.",
      keywords: ["speech", "music", "effects", "generation", "turn off"],
      available: audioGenerationAvailable,
    },
    {
      id: "imageGeneration.maxAudioPerTurn",
      label: "Sounds per turn",
      description:
        "How many sounds one reply can make: speech, music and effects together. The default is 6, enough for a short dialogue made line by line.",
      keywords: ["limit", "audio", "reply"],
      available: audioGenerationAvailable,
    },
    {
      id: "imageGeneration.maxAudioPerUserPerDay",
      label: "Sounds per person per day",
      description: "Counted across all of a person’s conversations, including deleted ones.",
      keywords: ["limit", "quota", "audio", "daily"],
      available: audioGenerationAvailable,
    },
    {
      id: "imageGeneration.maxAudioSpendPerUserPerDayUsd",
      label: "Sound spend per person per day",
      description: "Counts sounds with a known or estimated cost. Local servers cost nothing here.",
      keywords: ["limit", "budget", "cost", "dollars", "audio"],
      available: audioGenerationAvailable,
    },
  ]),
  ...rowsOfPage("models", [
    {
      id: "models.defaults.chat",
      label: "Default model for everyone",
      description:
        "New chats and Code sessions start with this model unless people choose their own.",
      keywords: ["organization default", "new chats", "llm"],
    },
    {
      id: "models.defaults.small",
      label: "Small model",
      description:
        "Writes titles, summaries and memory. “Same as the chat” uses each chat’s own model.",
      keywords: ["titles", "summaries", "background", "cheap", "fast"],
    },
    {
      id: "models.list",
      label: "Available models",
      description: "Rename, hide or favorite models, and override what was detected about them.",
      keywords: ["hide", "favorite", "rename", "context window", "capabilities"],
    },
    {
      id: "models.aliases.opus",
      label: "opus",
      keywords: ["alias", "claude code", "agent", "skill", "frontmatter"],
    },
    {
      id: "models.aliases.sonnet",
      label: "sonnet",
      keywords: ["alias", "claude code", "agent", "skill", "frontmatter"],
    },
    {
      id: "models.aliases.haiku",
      label: "haiku",
      keywords: ["alias", "claude code", "agent", "skill", "frontmatter"],
    },
    {
      id: "models.aliases.fable",
      label: "fable",
      keywords: ["alias", "claude code", "agent", "skill", "frontmatter"],
    },
  ]),
  ...rowsOfPage("decisions", [
    {
      id: "decisions.enabled",
      label: "Use decision models",
      description: "Off: nothing in Velmora asks a decision model, whatever is set up here.",
      keywords: ["classifier", "system one", "small model"],
    },
    {
      id: "decisions.source",
      label: "Decision model",
      description:
        "Automatic picks a service added here or a model on a server you run, never a paid model by itself.",
      keywords: ["classifier", "automatic", "service"],
    },
    {
      id: "decisions.services",
      label: "Decision services",
      description:
        "Services just for decision models. Models of the providers set up already, such as Ollama, OpenAI or OpenRouter, need nothing here.",
      keywords: ["classifier", "system one", "endpoint"],
    },
    {
      id: "decisions.services.add",
      label: "Add decision service",
      description: "TypeSafe Jev, Decision Models, or any server that answers System One requests.",
      keywords: ["typesafe", "jev", "system one", "endpoint", "api key"],
    },
    {
      id: "decisions.autoMode",
      label: "Auto mode check",
      description:
        "A decision model can look at the actions Auto mode reviews: to compare it with the reviewer, or to let the ones it is sure of run at once.",
      keywords: ["permission", "reviewer", "safety", "classifier"],
    },
    {
      id: "decisions.comparison",
      label: "Compared with the reviewer",
      description:
        "What the decision model would have done with the actions Auto mode’s reviewer looked at.",
      keywords: ["reviewer", "agreement", "statistics"],
    },
    {
      id: "decisions.tool",
      label: "Let the assistant sort many things at once",
      description:
        "Gives conversations a Decide tool that puts the same questions to many texts in one go, such as a full inbox.",
      keywords: ["decide", "classify", "sort", "inbox", "batch"],
    },
    {
      id: "decisions.helpers",
      label: "Use it for Velmora’s small choices",
      description:
        "Whether a reply asks you something, which web search fits, and whether a conversation has something to remember.",
      keywords: ["classifier", "memory", "search", "questions"],
    },
  ]),
];
