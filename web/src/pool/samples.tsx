import type { Samples } from "../../gallery/sample";
import type { ChampionPool } from "../shared/champion_pool";
import { PoolPanel } from "./pool";

const none = { heroes: [], source: "auto" } as const;
export const pool: ChampionPool = {
    enabled: true,
    role: "MID",
    queue: true,
    choices: ["MID", "ADC"],
    roles: {
        TOP: { ...none, heroes: [86, 122] },
        JUNGLE: none as never,
        MID: { heroes: [103, 61, 711, 134, 99], source: "user" },
        ADC: { heroes: [222, 51, 145], source: "auto" },
        SUPPORT: none as never,
    },
    pool: [112, 4, 101],
    bans: [238, 157, 91],
    collapsed: false,
    guideSeen: true,
    scale: 1,
    dragAllowed: true,
};
const sample = (changes: Partial<ChampionPool>, height: number) => ({
    show: () => <PoolPanel pool={{ ...pool, ...changes }} save={() => {}} update={() => {}} drag={() => {}} openPage={() => {}} />,
    style: "pool" as const,
    size: [Math.round(320 * (changes.scale ?? 1)), height] as [number, number],
});

export default {
    full: sample({}, 330),
    "first time": sample({ role: "SUPPORT", choices: ["SUPPORT"], pool: null, bans: null, guideSeen: false }, 200),
    large: sample({ scale: 1.2 }, 400),
    folded: sample({ collapsed: true }, 34),
} satisfies Samples;
