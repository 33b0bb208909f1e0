import { championName } from "../../shared/champions";
import { useTexts } from "../../shared/texts";
import { matchPage } from "./matches";
import * as texts from "./texts";

interface Champions {
    championId: number;
    championName?: string | null;
    opponentChampionId?: number | null;
    opponentChampion?: string | null;
}

const seen = new Map<string, Champions>();

/**
 * What all pages of a match are called, so that their tabs stay where they are: the player's champion and his opponent, as
 * the first page found them that knows both.
 */
export const useMatchTitle = (id: string, found?: Champions) => {
    const t = useTexts(texts);
    if (found?.championId && !seen.get(id)?.opponentChampionId) seen.set(id, found);
    const listed = matchPage(1).known.value?.matches.find(({ gameId }) => gameId === Number(id));
    const match = seen.get(id) ?? listed;
    const own = championName(match?.championId, match?.championName);
    const opponent = championName(match?.opponentChampionId, match?.opponentChampion);
    return own ? (opponent ? t.against(own, opponent) : own) : t.match;
};
