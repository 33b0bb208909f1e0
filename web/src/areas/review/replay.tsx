import { useState } from "preact/hooks";
import { call, Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { percent } from "../../shared/formats";
import { ask, Button, Failed, Section, State, Video } from "../../shared/parts";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import type { Clip, Scene } from "./recorded_scenes";
import * as texts from "./replay_texts";
import { clipJob, downloadReplay, examineClip, filmScene, keepClip, replay, saveClip, stopFilming, useFilming } from "./replays";

/** What the player did last, in a word, or why it failed. */
const useOutcome = () => {
    const t = useTexts(texts);
    const [outcome, setOutcome] = useState<string | Failure>();
    const text = outcome instanceof Failure ? wordsFor(outcome, texts.replayErrors(t)) : outcome;
    return {
        outcome: text && <p class={outcome instanceof Failure ? "failed" : ""} role="status">{text}</p>,
        telling: (doing: Promise<string | undefined>) => doing.then(setOutcome, setOutcome),
    };
};

/** The whole match, played by the game itself */
export const WholeReplay = ({ id }: { id: string }) => {
    const t = useTexts(texts);
    const { value, failure, again } = useSource(replay(id));
    const { outcome, telling } = useOutcome();
    const content = () => {
        if (!value) return failure ? <Failed failure={failure} again={again} errors={texts.replayErrors(t)} /> : <State kind="loading" />;
        if (value.isDownloading)
            return (
                <>
                    <p role="status">{t.downloading(percent((value.downloadProgress ?? 0) / 100))}</p>
                    <progress value={(value.downloadProgress ?? 0) / 100} />
                </>
            );
        if (value.canDownload) return <Button do={() => telling(downloadReplay(id).then(() => undefined))}>{t.download}</Button>;
        if (value.canWatch)
            return <Button do={() => telling(call("replay_watch", { gameId: Number(id) }).then(() => t.opening))}>{t.watch}</Button>;
        return <p>{value.reason ? t.reasons[value.reason] : value.state === "incompatible" ? t.incompatible : t.gone}</p>;
    };
    return (
        <Section title={t.title}>
            <div class="job">
                {content()}
                {outcome}
            </div>
        </Section>
    );
};

const Offer = (props: { id: string; scene: string; failure?: Failure }) => {
    const t = useTexts(texts);
    const { value: whole } = useSource(replay(props.id));
    const [isAsking, setAsking] = useState(false);
    const film = async () => {
        setAsking(true);
        await filmScene(props.id, props.scene, () => ask({ title: t.change, text: t.changeText, yes: t.changeYes }));
        setAsking(false);
    };
    if (whole?.state === "incompatible") return <State kind="empty" text={t.never} />;
    return (
        <>
            <p>{t.offer}</p>
            {props.failure && <p class="failed">{wordsFor(props.failure, texts.replayErrors(t))}</p>}
            <div class="review-buttons">
                <Button main disabled={isAsking} do={film}>
                    {t.film}
                </Button>
            </div>
        </>
    );
};

/** Hears which second of the match its video shows. */
type Follow = (second: number) => unknown;

const Filmed = ({ id, follow, ...props }: { id: string; clip: Clip; follow: Follow }) => {
    const t = useTexts(texts);
    const [clip, setClip] = useState(props.clip);
    const { outcome, telling } = useOutcome();
    const keep = async () => {
        setClip((await keepClip(id, clip)).clip);
        return undefined;
    };
    return (
        <>
            <Video
                isClip
                url={clip.fileUrl!}
                playing={(second) => follow(clip.startTimeSec + second)}
                failed={() => telling(examineClip(id, clip).then(() => t.cannotPlay))}
            />
            <p>{clip.protected ? t.kept : t.stays}</p>
            <div class="review-buttons">
                {!clip.protected && <Button do={() => telling(keep())}>{t.keep}</Button>}
                <Button do={() => telling(saveClip(id, clip).then((saved) => (saved ? t.saved : undefined)))}>{t.save}</Button>
            </div>
            {outcome}
        </>
    );
};

const Filming = ({ id, scene, job, follow }: { id: string; scene: string; job: string; follow: Follow }) => {
    const t = useTexts(texts);
    const { value, failure } = useSource(clipJob(job));
    if (!value) return failure ? <Offer id={id} scene={scene} failure={failure} /> : <State kind="loading" />;
    const { status, progress, clip, errorCode } = value;
    if (status === "completed" && clip?.fileUrl) return <Filmed id={id} clip={clip} follow={follow} />;
    if (status === "completed" || status === "failed" || status === "cancelled")
        return <Offer id={id} scene={scene} failure={status === "failed" ? new Failure(errorCode ?? "") : undefined} />;
    return (
        <>
            <p role="status">{t.status[status]}</p>
            <progress value={progress} />
            <div class="review-buttons">
                <Button disabled={!value.cancellable} do={() => stopFilming(job)}>
                    {t.cancel}
                </Button>
            </div>
        </>
    );
};

/** A scene that nobody recorded: filmed by the game, and then a video of its own. */
export const SceneFromReplay = ({ id, scene, clip, follow }: { id: string; scene: Scene; clip?: Clip; follow: Follow }) => {
    const { job, failure, lost } = useFilming(id, scene.scene_id) ?? {};
    return (
        <div class="job">
            {job ? (
                <Filming id={id} scene={scene.scene_id} job={job} follow={follow} />
            ) : clip && clip.clipId !== lost ? (
                <Filmed id={id} clip={clip} follow={follow} />
            ) : (
                <Offer id={id} scene={scene.scene_id} failure={failure} />
            )}
        </div>
    );
};
