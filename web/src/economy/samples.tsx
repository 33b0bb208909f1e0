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
    pricePatchVerified: true,
    totals: { ally: 53350, enemy: 49120, diff: 4230 },
    rows: [
        row("TOP", ["Garen", 11200], ["Darius", 12450]),
        row("JUG", ["MonkeyKing", 9850], ["LeeSin", 8300]),
        row("MID", ["Ahri", 13600], ["Zed", 9950]),
        row("ADC", ["KaiSa", 12300], ["Jinx", 12300]),
        row("SUP", ["Thresh", 6400], ["Renata", 6120]),
    ],
};
const oneUnknown: Economy = {
    pricePatchVerified: true,
    totals: { ally: null, enemy: 43400, diff: null },
    rows: [
        row("TOP", ["Garen", 11200], ["Darius", 12450]),
        row("JUG", ["MonkeyKing", null], ["LeeSin", 8300]),
        row("ADC", null, ["Jinx", 12300]),
        row("1", ["Thresh", 6400], ["Renata", 10350]),
        row("2", ["Lux", 9050], null),
    ],
};

export default {
    "a match": { style: "economy", size: [360, 306], show: () => <EconomyPanel economy={match} /> },
    "an item without a price": { style: "economy", size: [540, 459], show: () => <EconomyPanel economy={oneUnknown} /> },
} satisfies Samples;
