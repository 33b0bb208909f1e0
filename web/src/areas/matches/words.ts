import { number, unknown } from "../../shared/formats";
import { useTexts } from "../../shared/texts";
import type { Rank } from "./matches";
import * as texts from "./texts";

// The client, the match service and the program each have their own words for a role.
const roles: Partial<Record<string, keyof typeof texts.zh.roles>> = {
    top: "top",
    jungle: "jungle",
    mid: "mid",
    middle: "mid",
    adc: "adc",
    bottom: "adc",
    duo_carry: "adc",
    support: "support",
    utility: "support",
    duo_support: "support",
};

/** Empty if it isn't known. */
export const roleName = (role: string | null | undefined, t: typeof texts.zh) => {
    const known = roles[role?.toLowerCase() ?? ""];
    return known ? t.roles[known] : "";
};

const withoutDivision = ["MASTER", "GRANDMASTER", "CHALLENGER"];

/** "Platinum II"; empty without a rank. */
export const rankName = ({ tier, division }: Rank) => {
    const t = useTexts(texts);
    const key = tier?.toUpperCase() ?? "";
    const name = t.tiers[key];
    if (!name) return "";
    return division && division !== "NA" && !withoutDivision.includes(key) ? `${name} ${division}` : name;
};

/** The program scores from 0 to 100; here, out of ten. */
export const scoreText = (score: number | null | undefined) => (typeof score === "number" ? number(score / 10, 1) : unknown);
