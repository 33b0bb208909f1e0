import type { Samples } from "../../gallery/sample";
import { type Economy, EconomyPanel } from "./economy";

const player = (championKey: string, netWorth: number | null) => ({ championKey, netWorth });
const row = (slotLabel: string, ally: [string, number | null] | null, enemy: [string, number | null] | null) => ({
    slotLabel,
    ally: ally && player(...ally),
    enemy: enemy && player(...enemy),
    diff: typeof ally?.[1] === "number" && typeof enemy?.[1] === "number" ? ally[1] - enemy[1] : null,
});

const match: Economy = {
    totals: { ally: 53350, enemy: 49120, diff: 4230 },
    rows: [
        row("TOP", ["Garen", 11200], ["Darius", 12450]),
        row("JUG", ["MonkeyKing", 9850], ["LeeSin", 8300]),
        row("MID", ["Ahri", 13600], ["Zed", 9950]),
        row("ADC", ["KaiSa", 12300], ["Jinx", 12300]),
        row("SUP", ["Thresh", 6400], ["Renata", 6120]),
    ],
};
const unknownPrices: Economy = {
    totals: { ally: null, enemy: null, diff: null },
    rows: [
        row("TOP", ["Garen", null], ["Darius", null]),
        row("JUG", ["MonkeyKing", null], ["LeeSin", null]),
        row("ADC", null, ["Jinx", null]),
        row("1", ["Thresh", null], ["Renata", null]),
        row("2", ["Lux", null], null),
    ],
};

export default {
    "a match": { style: "economy", size: [360, 306], show: () => <EconomyPanel economy={match} /> },
    "without prices": { style: "economy", size: [540, 459], show: () => <EconomyPanel economy={unknownPrices} /> },
} satisfies Samples;
