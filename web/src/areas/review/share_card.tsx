import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { readReview } from "../../postgame/review";
import { call, type Failure, wasCancelled } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { matchTime } from "../../shared/formats";
import { Button, Section } from "../../shared/parts";
import { pictureAddress } from "../../shared/pictures";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import { drawCard } from "./card_drawing";
import * as texts from "./card_texts";
import { championOf, type Payload, type RosterPlayer } from "./facts";
import { storedReview } from "./reviews";

const usePortrait = (championId: number) => {
    const [portrait, setPortrait] = useState<HTMLImageElement>();
    useLayoutEffect(() => {
        let wanted = true;
        const load = async () => {
            const image = new Image();
            image.src = (await pictureAddress("champion", championId)) ?? "";
            await image.decode();
            if (wanted) setPortrait(image);
        };
        load().catch(() => {}); // the first letter stands in
        return () => void (wanted = false);
    }, [championId]);
    return portrait;
};

/** The match as a picture for others. */
export const ShareCard = ({ id, payload, self }: { id: string; payload: Payload; self: RosterPlayer }) => {
    const t = useTexts(texts);
    const canvas = useRef<HTMLCanvasElement>(null);
    const portrait = usePortrait(self.championId);
    const { value: stored } = useSource(storedReview(id));
    const [outcome, setOutcome] = useState<string | Failure>();
    const { result, duration_s: length } = payload.core.match;
    const numbers = payload.postgame_authority.players.find(({ participant_id: each }) => each === self.participantId)?.scoreboard;
    const champion = championOf(self);
    useLayoutEffect(() =>
        drawCard(canvas.current!, {
            result: result === "UNCLEAR" ? undefined : { text: result === "WIN" ? t.won : t.lost, win: result === "WIN" },
            champion,
            portrait,
            score: numbers && `${numbers.kills} / ${numbers.deaths} / ${numbers.assists}`,
            length: matchTime(length),
            headline: readReview(stored?.data?.data).title,
        }),
    );
    const send = (command: string, done: string, more: object = {}) =>
        call<object>(command, { ...more, pngBase64: canvas.current!.toDataURL("image/png") }).then(
            () => setOutcome(done),
            (failure: Failure) => setOutcome(wasCancelled(failure) ? undefined : failure),
        );
    return (
        <Section title={t.title}>
            <canvas class="share-card" ref={canvas} role="img" aria-label={t.title} />
            <div class="review-buttons">
                <Button do={() => send("share_card_copy_png", t.copied)}>{t.copy}</Button>
                <Button do={() => send("share_card_save_png", t.saved, { fileName: `tarnivel-${id}.png` })}>{t.save}</Button>
            </div>
            {outcome && <small role="status">{typeof outcome === "string" ? outcome : wordsFor(outcome)}</small>}
        </Section>
    );
};
