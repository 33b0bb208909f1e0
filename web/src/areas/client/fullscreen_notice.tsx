import { useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { Notice } from "../../shared/parts/notice";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { recognition } from "./recognition";
import * as texts from "./window_texts";

/** The coach couldn't see the last match: offers the window mode in which it can. */
export const FullscreenNotice = () => {
    const t = useTexts(texts);
    const { value, again } = useSource(recognition);
    const [failure, setFailure] = useState<Failure>();
    const kind = value?.exclusiveFullscreenNoticeKind;
    if (!kind) return null;

    const attempt = (command: string, payload: object) =>
        call(command, { payload }).then(() => (setFailure(undefined), again()), setFailure);
    const blockedAtMs = value.exclusiveFullscreenCaptureBlockedAtMs;
    const acknowledge = (suppress: boolean) =>
        attempt("settings_ack_mayhem_fullscreen_notice", { kind, blockedAtMs, suppress });
    return (
        <Notice
            tone="warning"
            text={failure ? wordsFor(failure, t.refusals) : t.hidden}
            action={{ text: t.useBorderless, do: () => attempt("settings_set_game_window_mode", { mode: "borderless" }) }}
            dismiss={() => acknowledge(false)}
            never={() => acknowledge(true)}
        />
    );
};
