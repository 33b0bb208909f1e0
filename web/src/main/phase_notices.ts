import { useLayoutEffect } from "preact/hooks";
import { steadyTime } from "../shared/clock";
import { useEvent } from "../shared/hooks";
import { useVoice, voice, voiceControl } from "../shared/speaker";

/** A reminder of a phase of the League client: of the draft, or of a match's end. Or what a match's review says first. */
interface PhaseNotice {
    text: string;
    locale: string;
    gameId: string | number;
    receiptId: string;
    expiresAtMs: number;
    startBeforeMs?: number;
}

const speak = (notice: PhaseNotice) => {
    const { text, locale, receiptId, startBeforeMs = notice.expiresAtMs } = notice;
    const gameId = String(notice.gameId);
    voice.say({ decision: notice, text, locale, gameId, receiptId, semanticKey: receiptId, startBeforeMs: steadyTime(startBeforeMs) }).catch(reportError);
};

/** They are spoken here, where the player is between matches. */
export const usePhaseNotices = () => {
    useVoice();
    useEvent<PhaseNotice>("tarn:custom-phase-voice-ready", speak);
    useEvent<PhaseNotice>("tarn:postgame-voice-ready", speak);
    useLayoutEffect(() => {
        // Those that came before this page
        void voiceControl<PhaseNotice[]>("custom_phase_state", {}).then((notices) => notices.forEach(speak), () => {});
        void voiceControl<PhaseNotice | null>("postgame_state", {}).then((line) => line?.text && speak(line), () => {});
    }, []);
};
