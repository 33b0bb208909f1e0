import { source } from "./source";
import type { TrainingQuestion } from "./training";

/** The champion that the player has chosen, and against whom. */
export interface Selection {
    championId: number;
    championKey: string;
    championName: string;
    role: string;
    enemyKey: string;
}

/** Champion select as the program sees it. */
export const selectionNow = source<{
    authRequired: boolean;
    bpSelection?: Selection | null;
    /** The role that champions are suggested for. */
    bp?: { analysis: { bp: { role: string } } } | null;
    training?: TrainingQuestion | null;
}>({
    ask: "client_live_get_snapshot",
    event: ["tarn:champ-select-session", "tarn:draft-session-update", "tarn:gameflow-phase", "tarn:training-challenge-profile-update"],
});
