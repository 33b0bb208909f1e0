import { call, type Failure } from "../../shared/call";
import { sources } from "../../shared/source";
import { jobs } from "./jobs";

/** Seconds before and after the moment of a scene */
type Around = readonly [before: number, after: number];
interface Presets {
    compact: Around;
    fullFight: Around;
    padPresets: Record<"standard" | "wide", Around>;
}

/** Whether scenes of a match can be joined into one video here, and what there is to choose. */
export const montagePresets = sources<string, { available: true; options: Presets } | { available: false; reason: string }>((id) => ({
    ask: "postgame_highlight_montage_capabilities",
    args: { gameId: Number(id) },
}));

/** From short to long */
export const lengthsIn = ({ compact, fullFight, padPresets: { standard, wide } }: Presets) => [compact, fullFight, standard, wide];

export interface Wishes {
    scenes: readonly string[];
    around: Around;
    portrait: boolean;
    captions: boolean;
    fades: boolean;
    sound: boolean;
    hidesChat: boolean;
}

interface Montage {
    wishes: Wishes;
    /** While it is being made */
    job?: string;
    progress?: number;
    isStopping?: boolean;
    /** What came of it */
    file?: string;
    failure?: Failure;
}
const { of, tell, use } = jobs<Montage>();
export const useMontage = use;

/** Back to the choice, as it was */
export const changeMontage = (id: string) => tell(id, { wishes: of(id)!.wishes });

export const makeMontage = async (id: string, wishes: Wishes) => {
    const [padBeforeSec, padAfterSec] = wishes.around;
    const options = {
        sceneIds: wishes.scenes,
        fullFight: false,
        padBeforeSec,
        padAfterSec,
        portrait: wishes.portrait,
        showCaption: wishes.captions,
        crossfade: wishes.fades,
        mute: !wishes.sound,
        blurChat: wishes.hidesChat,
    };
    const job = new Date().toLocaleString("sv").replace(/\D/g, "-"); // stands in the file's name
    tell(id, { wishes, job, progress: 0 });
    try {
        const { filename: file } = await call<{ filename: string }>("postgame_export_highlight_montage", { gameId: Number(id), jobId: job, options });
        tell(id, { wishes, file });
    } catch (error) {
        const failure = error as Failure;
        tell(id, failure.code === "montage_cancelled" ? { wishes } : { wishes, failure });
    }
};

export interface Progress {
    gameId: number;
    jobId: string;
    progress: number;
}
export const hearProgress = ({ gameId, jobId, progress }: Progress) => {
    const montage = of(String(gameId));
    if (montage?.job === jobId) tell(String(gameId), { ...montage, progress });
};

export const cancelMontage = (id: string) => {
    const montage = of(id)!;
    tell(id, { ...montage, isStopping: true });
    call("postgame_cancel_highlight_montage", { gameId: Number(id), jobId: montage.job }).catch(reportError);
};
