export { championId, championNamed } from "../../shared/champion_keys";
export { championOptions } from "../../shared/champion_options";
