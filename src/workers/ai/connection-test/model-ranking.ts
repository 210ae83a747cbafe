/*
 * Picks the chat models from a provider's list by their names and puts them in the order in which
 * to try them. `rankModels` takes the rules of the protocol from `RANKINGS`, filters and sorts by
 * them, and then moves the configured and the chosen models to the front.
 */
import { isLikelyGeminiGenerationModel } from '#shared/ai/model-names';

import type { KnownProtocol } from '../protocols/chat-protocols';

/** How to tell which models of a provider chat, and which of them to try first. */
interface ModelRanking {
  /**
   * Names come in lower case, here and in `score`, so the patterns must be lower case too.
   */
  isChatModel(name: string): boolean;
  /** Without it the provider's own order stays. */
  score?(name: string): number;
}

type Points = readonly (readonly [points: number, marks: RegExp])[];

const OPENAI_POINTS: Points = [
  [120, /latest/],
  [
    80,
    /gpt-4\.1|gpt-4o|o3|o4|llama-3\.3|deepseek-chat|qwen|mistral-large|command-r|claude|sonar|coder/,
  ],
  [25, /70b|120b|large|pro|versatile|reasoning/],
  [10, /mini|small|lite|8b|7b/],
  [-20, /preview|experimental|beta|alpha/],
];

const ANTHROPIC_POINTS: Points = [
  [120, /latest/],
  [80, /opus|sonnet/],
  [40, /haiku/],
  [30, /3-5|3\.5|3-7|3\.7|4/],
  [-10, /preview|beta/],
];

/**
 * "latest" outweighs the version: "gemini-flash-latest" gets 1050, "gemini-2.5-flash" 200 + 50 +
 * 50 = 300.
 */
const GEMINI_POINTS: Points = [
  [1000, /latest/],
  [50, /pro|flash/],
  [-10, /lite/],
  [-20, /(?:preview|experimental|exp)\b/],
];

const NOT_OPENAI_CHAT =
  /embed|rerank|moderation|guard|whisper|audio|tts|speech|transcrib|translate|imagen|dall-e|image-generation|stable-diffusion|sdxl|flux|clip|bge/;
const OPENAI_CHAT =
  /gpt|o1|o3|o4|chat|instruct|llama|mistral|mixtral|gemma|qwen|deepseek|claude|command|codestral|devstral|coder|sonar|yi-|phi|nemotron|glm|grok|hermes|magistral|moonshot|kimi|reasoning/;

const RANKINGS: Readonly<Record<KnownProtocol, ModelRanking>> = {
  OLLAMA_NATIVE: {
    isChatModel: (name) =>
      !/embed|bge|e5-|rerank|clip|whisper|audio|tts|speech|transcrib|vision-only/.test(name),
  },
  OPENAI_COMPATIBLE: {
    // Marks of other uses decide first, so "gpt-4o-audio" is out although "gpt" is known. An
    // unknown name passes unless it has "image" right after a slash or colon.
    isChatModel: (name) =>
      !NOT_OPENAI_CHAT.test(name) && (OPENAI_CHAT.test(name) || !/[/:]image\b/.test(name)),
    score: (name) => pointsOf(name, OPENAI_POINTS),
  },
  ANTHROPIC: {
    isChatModel: (name) =>
      name.includes('claude') && !/embed|image|vision-only|audio|tts|speech|moderation/.test(name),
    score: (name) => pointsOf(name, ANTHROPIC_POINTS),
  },
  GEMINI: {
    isChatModel: isLikelyGeminiGenerationModel,
    score: (name) => {
      // A name without a version counts as 0.0, and "gemini-2" as 2.0.
      const [, major = 0, minor = 0] = /gemini-(\d+)(?:\.(\d+))?/.exec(name) ?? [];
      return Number(major) * 100 + Number(minor) * 10 + pointsOf(name, GEMINI_POINTS);
    },
  },
};

/**
 * Each row counts once, however many of its marks match: "gpt-4o-mini" gets 80 + 10 = 90. The
 * patterns must stay without the g flag, or `test` would start the next name in its middle.
 */
function pointsOf(name: string, table: Points): number {
  return table.reduce((sum, [points, marks]) => sum + (marks.test(name) ? points : 0), 0);
}

/**
 * The models to try, the best first. The one that the user chose comes before all others, whatever
 * it is called, and then those that the provider is set up with: only what answers stays there.
 */
export function rankModels(
  protocol: KnownProtocol,
  chosen: string | null,
  listed: readonly string[],
  setUp: readonly string[] = [],
): string[] {
  const { isChatModel, score } = RANKINGS[protocol];
  const names = new Set(listed.map((model) => model.trim()).filter(Boolean));
  // The chosen model is put in front at the end and would otherwise be there twice. Lower case
  // serves the test alone; the name itself stays as listed.
  const others = [...names].filter((model) => model !== chosen && isChatModel(model.toLowerCase()));
  if (score) {
    const scoreOf = (model: string) => score(model.toLowerCase());
    // Equal scores go by name, so that the order does not depend on the provider's list.
    others.sort((one, other) => scoreOf(other) - scoreOf(one) || one.localeCompare(other));
  }
  const isSetUp = (model: string) => Number(setUp.includes(model));
  // Sorting is stable, so both groups keep the order they had. This has to come after the sort by
  // score, which would undo it.
  others.sort((one, other) => isSetUp(other) - isSetUp(one));
  return chosen ? [chosen, ...others] : others;
}
