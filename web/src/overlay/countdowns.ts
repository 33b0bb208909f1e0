/** A countdown that a reminder has put on the screen, in "tarn:coach-reminder-timers-update". */
export interface Capsule {
    id: string;
    show?: string;
    championNames?: Record<string, string | null>; // by locale
    role?: string | null;
    label?: string;
    expiresAtMs: number;
}

/** An opponent on his way back to the lane, in "tarn:coach-lane-return-timers-update". */
export interface Returning {
    id: string;
    role: string;
    championNames: Record<string, string | null>;
    expiresAtMs: number;
}

const lanes: Record<string, [chinese: string, english: string]> = {
    TOP: ["上路", "Top"],
    JUNGLE: ["打野", "Jungle"],
    MID: ["中路", "Mid"],
    ADC: ["下路", "Bot"],
    SUPPORT: ["辅助", "Support"],
};

export const nameOf = ({ show, championNames, role, label = "" }: Capsule, locale: string) => {
    if (show === "lane") return lanes[role ?? ""]?.[locale === "en-US" ? 1 : 0] ?? label;
    return (show === "champion" && championNames?.[locale]) || label;
};

/** A champion that is too new to have a name here is called by his lane. */
export const returningName = (returning: Returning, locale: string) =>
    nameOf({ ...returning, show: "champion", label: nameOf({ ...returning, show: "lane" }, locale) }, locale);

export const timeLeft = ({ expiresAtMs }: { expiresAtMs: number }, now: number) => {
    const seconds = Math.ceil((expiresAtMs - now) / 1000);
    return seconds < 60 ? `${seconds}` : `${Math.floor(seconds / 60)}:${`${seconds % 60}`.padStart(2, "0")}`;
};
