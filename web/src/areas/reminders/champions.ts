export { championId, championNamed, championOptions } from "../../shared/champion_keys";
