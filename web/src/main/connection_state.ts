import type { Texts } from "./texts";

// What the program knows of the League client, as far as this page shows it.
export interface Diagnostic {
    status?: string;
    currentSummoner?: { gameName?: string; tagLine?: string; displayName?: string } | null;
}

export interface ConnectionState {
    mood: "waiting" | "partial" | "ready";
    title: string;
    note: string;
}

const playerName = ({ currentSummoner }: Diagnostic): string => {
    const { gameName, tagLine, displayName } = currentSummoner ?? {};
    return gameName ? gameName + (tagLine ? ` #${tagLine}` : "") : (displayName ?? "");
};

export const connectionState = (diagnostic: Diagnostic | null, texts: Texts): ConnectionState => {
    switch (diagnostic?.status) {
        case "ready":
            return { mood: "ready", title: playerName(diagnostic) || texts.connected, note: texts.connectedNote };
        case "account_not_ready":
            return { mood: "partial", title: texts.noAccount, note: texts.noAccountNote };
        case "transport_unavailable":
            return { mood: "partial", title: texts.noAnswer, note: texts.noAnswerNote };
        case "ambiguous_client":
        case "selection_required":
            return { mood: "partial", title: texts.several, note: texts.severalNote };
        case "not_detected":
        case "waiting":
            return { mood: "waiting", title: texts.waiting, note: texts.waitingNote };
        default:
            return { mood: "waiting", title: texts.unknown, note: texts.unknownNote };
    }
};
