import { useLayoutEffect } from "preact/hooks";
import { useMoment } from "../../main/moment";
import { Notice } from "../../shared/parts";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { isAskedFirst, sentMatches, tell } from "./sent_matches";
import * as texts from "./texts";

const reasonsAfterMatch = ["games_10", "live_qa_used"];

/** Asks the player now and then whether he wants to send his matches. The program decides when that is. */
export const Invitation = () => {
    const t = useTexts(texts);
    const { value, again } = useSource(sentMatches);
    const isMatchOver = useMoment() === "end";
    useLayoutEffect(() => {
        if (!isMatchOver) return;
        const offer = async () => {
            for (const trigger of reasonsAfterMatch) await tell({ action: "inviteEvent", trigger });
            await again();
        };
        offer().catch(() => {}); // nobody signed in: nobody to ask
    }, [isMatchOver]);

    const trigger = value?.inviteEligible ? value.inviteTrigger : null;
    useLayoutEffect(() => {
        if (trigger) tell({ action: "inviteShown", trigger }).catch(() => {});
    }, [trigger]);
    if (!trigger) return null;
    const answer = (request: Parameters<typeof tell>[0]) => () =>
        sentMatches.save({ ...value!, inviteEligible: false }, () => tell(request)).catch(() => {});
    return (
        <Notice
            tone="info"
            text={t.invitation}
            action={{ text: t.yes, do: answer({ action: "setEnabled", enabled: true, source: "invite" }) }}
            dismiss={answer({ action: "inviteDecision", decision: "dismiss" })}
            never={answer({ action: "inviteDecision", decision: "decline" })}
        />
    );
};

export default () => (isAskedFirst ? <Invitation /> : null);
