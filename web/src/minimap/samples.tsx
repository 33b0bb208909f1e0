import type { Samples } from "../../gallery/sample";
import { Minimap, type Sight } from "./minimap";

const sample = (sight: Sight): Samples[string] => ({ style: "minimap", size: [260, 260], show: () => <Minimap sight={sight} /> });

export default {
    "champions seen": sample({
        raw_hp_state: {
            minimap_champions: [
                { champion: "ahri", confidence: 0.93, game_coord: { x: 7000, y: 7200, xy_valid: true } },
                { champion: "leesin", confidence: 0.71, game_coord: { x: 10200, y: 4400, xy_valid: true } },
                { champion: "garen", confidence: 0.4, estimated: true, game_coord: { x: 2200, y: 12600, xy_valid: true } },
                { confidence: 0.31, game_coord: { x: 12800, y: 2600, xy_valid: true } },
            ],
        },
    }),
    "nobody seen": sample({ raw_hp_state: {} }),
    "no sight": sample({}),
} satisfies Samples;
