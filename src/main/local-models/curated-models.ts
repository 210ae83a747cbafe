/*
 * Holds a fixed table of models in memory and turns it, once, when the module is first loaded,
 * into the records that importers read. The table is written as bare tuples so that a model takes
 * one line; a single map then gives the values their field names, converts the size to bytes and
 * marks the default. Importers share the one resulting array, and map keeps the order of the
 * table. No network or disk is touched, so the list is there even when the machine is offline or
 * no runtime answers.
 */
import type { KnownModel, ModelCategory } from '#shared/records/local-model';

/**
 * The order of the elements is the contract: the labels are for the reader, and the compiler
 * checks types by position alone. Three neighbours are strings and two are numbers, so a swapped
 * name and tag, or a swapped size and memory, still compiles. The size counts decimal megabytes,
 * the memory gigabytes; the row of llama3.3:70b has 43_000 and 48. In each row the memory is
 * larger than the size, and a new row should keep to that. The parameter size is free text such as
 * '8x7B', '30B-A3B' or '137M', not to be read as a number.
 */
type Row = readonly [
  category: ModelCategory,
  name: string,
  tag: string,
  parameterSize: string,
  megabytes: number,
  minRamGb: number,
  description: string,
];

/** What is offered while no catalogue can be had: for chat, code, reasoning, images and search. */
// prettier-ignore
const ROWS: readonly Row[] = [
  ['lightweight', 'Gemma 2 (2B)', 'gemma2:2b', '2B', 1_600, 4, 'Lightweight, fast general-purpose model by Google. Recommended default for most machines.'],
  ['general', 'Llama 3.2 (3B)', 'llama3.2:3b', '3B', 2_000, 4, 'Small chat model by Meta that follows instructions well.'],
  ['general', 'Llama 3.1 (8B)', 'llama3.1:8b', '8B', 4_900, 8, 'All-round chat model by Meta with a long context.'],
  ['general', 'Llama 3.2 (1B)', 'llama3.2:1b', '1B', 1_300, 4, 'Meta’s smallest chat model, for short answers and rewriting.'],
  ['general', 'Mistral (7B)', 'mistral:7b', '7B', 4_400, 8, 'Quick all-round model by Mistral AI.'],
  ['general', 'Mistral Nemo (12B)', 'mistral-nemo:12b', '12B', 7_100, 12, 'Multilingual chat model with a context of 128K tokens.'],
  ['general', 'Gemma 3 (4B)', 'gemma3:4b', '4B', 3_300, 6, 'Compact multilingual model by Google that also reads images.'],
  ['general', 'Gemma 3 (12B)', 'gemma3:12b', '12B', 8_100, 12, 'Google’s middle size: good answers on an ordinary machine.'],
  ['general', 'Qwen 2.5 (7B)', 'qwen2.5:7b', '7B', 4_700, 8, 'Multilingual chat model by Alibaba, strong with structured data.'],
  ['general', 'Qwen 2.5 (14B)', 'qwen2.5:14b', '14B', 9_000, 16, 'Larger Qwen 2.5 for longer and more exact answers.'],
  ['general', 'Qwen 3 (8B)', 'qwen3:8b', '8B', 5_200, 8, 'Chat model that can think before it answers.'],
  ['general', 'Qwen 3 (14B)', 'qwen3:14b', '14B', 9_300, 16, 'Larger Qwen 3 for demanding questions.'],
  ['general', 'Qwen 3 (30B MoE)', 'qwen3:30b', '30B-A3B', 19_000, 24, 'Mixture-of-experts Qwen 3 — large-model quality with far fewer active parameters.'],
  ['general', 'Llama 3.3 (70B)', 'llama3.3:70b', '70B', 43_000, 48, 'Meta’s largest open chat model — frontier-class quality, workstation-grade hardware.'],
  ['general', 'Gemma 3 (27B)', 'gemma3:27b', '27B', 17_000, 24, 'Google’s largest Gemma 3 for a machine with much memory.'],
  ['general', 'Mistral Small (24B)', 'mistral-small:24b', '24B', 14_000, 20, 'Exact and quick for its size, good at following instructions.'],
  ['general', 'GPT-OSS (20B)', 'gpt-oss:20b', '20B', 14_000, 16, 'Open-weight model by OpenAI for reasoning and tools.'],
  ['general', 'Granite 3.3 (8B)', 'granite3.3:8b', '8B', 4_900, 8, 'Business-minded model by IBM for summaries and extraction.'],
  ['general', 'Mixtral (8x7B)', 'mixtral:8x7b', '8x7B', 26_000, 32, 'Mixture-of-experts model by Mistral AI.'],
  ['general', 'Command R (35B)', 'command-r:35b', '35B', 19_000, 24, 'Made by Cohere for long documents and answers with sources.'],

  ['coder', 'Qwen 2.5 Coder (7B)', 'qwen2.5-coder:7b', '7B', 4_700, 8, 'Code generation specialist.'],
  ['coder', 'Qwen 2.5 Coder (1.5B)', 'qwen2.5-coder:1.5b', '1.5B', 986, 4, 'Small code model for completions and quick edits.'],
  ['coder', 'Qwen 2.5 Coder (32B)', 'qwen2.5-coder:32b', '32B', 20_000, 24, 'The largest Qwen 2.5 Coder, for whole features.'],
  ['coder', 'Qwen 3 Coder (30B MoE)', 'qwen3-coder:30b', '30B-A3B', 19_000, 24, 'Coding agent model that works through long tasks with tools.'],
  ['coder', 'Devstral (24B)', 'devstral:24b', '24B', 14_000, 20, 'Made by Mistral AI for agents that change repositories.'],
  ['coder', 'Codestral (22B)', 'codestral:22b', '22B', 13_000, 16, 'Mistral AI’s code model for more than 80 languages.'],
  ['coder', 'Code Llama (7B)', 'codellama:7b', '7B', 3_800, 8, 'Meta’s code model for completions and explanations.'],
  ['coder', 'Code Llama (13B)', 'codellama:13b', '13B', 7_400, 12, 'Larger Code Llama.'],
  ['coder', 'StarCoder 2 (7B)', 'starcoder2:7b', '7B', 4_000, 8, 'Code completion trained on openly licensed repositories.'],
  ['coder', 'CodeGemma (7B)', 'codegemma:7b', '7B', 5_000, 8, 'Google’s model for code completion and code chat.'],
  ['coder', 'DeepSeek Coder V2 (16B)', 'deepseek-coder-v2:16b', '16B', 8_900, 16, 'Mixture-of-experts code model that answers fast.'],

  ['reasoning', 'DeepSeek R1 (7B)', 'deepseek-r1:7b', '7B', 4_700, 8, 'Thinks step by step before it answers.'],
  ['reasoning', 'DeepSeek R1 (1.5B)', 'deepseek-r1:1.5b', '1.5B', 1_100, 4, 'The smallest DeepSeek R1, for simple chains of thought.'],
  ['reasoning', 'DeepSeek R1 (8B)', 'deepseek-r1:8b', '8B', 5_200, 8, 'Reasoning model for mathematics and logic on an ordinary machine.'],
  ['reasoning', 'DeepSeek R1 (14B)', 'deepseek-r1:14b', '14B', 9_000, 16, 'Larger DeepSeek R1 for longer problems.'],
  ['reasoning', 'DeepSeek R1 (32B)', 'deepseek-r1:32b', '32B', 20_000, 24, 'DeepSeek R1 for hard problems and much memory.'],
  ['reasoning', 'QwQ (32B)', 'qwq:32b', '32B', 20_000, 24, 'Alibaba’s reasoning model for mathematics and code.'],
  ['reasoning', 'Phi 4', 'phi4', '14B', 9_100, 16, 'Advanced synthetic logic & math model by Microsoft.'],
  ['reasoning', 'Phi 4 Mini (3.8B)', 'phi4-mini:3.8b', '3.8B', 2_500, 4, 'Small Phi 4 for quick reasoning.'],

  ['vision', 'LLaVA (7B)', 'llava:7b', '7B', 4_700, 8, 'Describes images and answers questions about them.'],
  ['vision', 'LLaVA (13B)', 'llava:13b', '13B', 8_000, 12, 'Larger LLaVA that sees more detail.'],
  ['vision', 'LLaVA Llama 3 (8B)', 'llava-llama3:8b', '8B', 5_500, 8, 'LLaVA on Llama 3, better with text around images.'],
  ['vision', 'BakLLaVA (7B)', 'bakllava:7b', '7B', 4_700, 8, 'LLaVA on Mistral.'],
  ['vision', 'Llama 3.2 Vision (11B)', 'llama3.2-vision:11b', '11B', 7_800, 12, 'Meta’s model for photos, charts and documents.'],
  ['vision', 'Granite 3.2 Vision (2B)', 'granite3.2-vision:2b', '2B', 2_400, 4, 'Reads tables, charts and scanned documents.'],
  ['vision', 'Moondream (1.8B)', 'moondream:1.8b', '1.8B', 1_700, 4, 'Tiny image model for small machines.'],
  ['vision', 'MiniCPM-V (8B)', 'minicpm-v:8b', '8B', 5_500, 8, 'Reads text in images and large pictures well.'],

  ['embedding', 'Nomic Embed Text', 'nomic-embed-text', '137M', 274, 4, 'Text-embedding model for semantic search and RAG.'],
  ['embedding', 'Mxbai Embed Large', 'mxbai-embed-large', '335M', 670, 4, 'Exact embeddings for English texts.'],
  ['embedding', 'All-MiniLM', 'all-minilm', '23M', 46, 4, 'The smallest embedding model, quick on any machine.'],
  ['embedding', 'BGE-M3', 'bge-m3', '567M', 1_200, 4, 'Embeddings for more than 100 languages and long texts.'],

  ['lightweight', 'Qwen 2.5 (0.5B)', 'qwen2.5:0.5b', '0.5B', 398, 4, 'Runs anywhere; for labels and very short answers.'],
  ['lightweight', 'Qwen 2.5 (1.5B)', 'qwen2.5:1.5b', '1.5B', 986, 4, 'Small multilingual chat model.'],
  ['lightweight', 'Qwen 3 (1.7B)', 'qwen3:1.7b', '1.7B', 1_400, 4, 'Small model that can think before it answers.'],
  ['lightweight', 'Qwen 3 (4B)', 'qwen3:4b', '4B', 2_600, 4, 'Best of the small ones for tools and longer answers.'],
  ['lightweight', 'TinyLlama (1.1B)', 'tinyllama:1.1b', '1.1B', 638, 4, 'Tiny chat model for trying things out.'],
  ['lightweight', 'Phi 3 (3.8B)', 'phi3:3.8b', '3.8B', 2_200, 4, 'Small model by Microsoft with good common sense.'],
  ['lightweight', 'Gemma 3 (1B)', 'gemma3:1b', '1B', 815, 4, 'Google’s smallest Gemma 3, for short texts.'],
];

/**
 * Must be spelt exactly like the tag of one row, since the map below compares the two with ===. If
 * that row is renamed or removed, the code still compiles and simply no record is marked as
 * default; were the tag listed twice, both records would be. Whoever changes this value should
 * also change the description of the Gemma 2 row, as its text calls that model the recommended
 * default.
 */
const DEFAULT_TAG = 'gemma2:2b';

/**
 * Each row is taken apart by position and rebuilt with names. In the first row, 1_600 megabytes
 * become 1_600_000_000 bytes and isDefault is true; for 'qwen2.5-coder:1.5b', 986 becomes
 * 986_000_000 and isDefault is false. The factor is a decimal million, whereas the installer
 * download counts 1_048_576 bytes to the megabyte, so the two cannot share a helper. A tag passes
 * through unchanged: 'phi4' stays without a version. The default leads the list and the other
 * lightweight models close it, so code that wants groups must gather them by category.
 */
export const CURATED_OLLAMA_MODELS: readonly KnownModel[] = ROWS.map(
  ([category, name, tag, parameterSize, megabytes, minRamGb, description]) => ({
    name,
    tag,
    description,
    sizeBytes: megabytes * 1_000_000,
    parameterSize,
    minRamGb,
    category,
    isDefault: tag === DEFAULT_TAG,
  }),
);
