import { useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";
import { matchTime, percent } from "../../shared/formats";
import { useEvent } from "../../shared/hooks";
import { Button, Choice, Choices, Row, Section, State } from "../../shared/parts";
import { useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import * as texts from "./highlight_texts";
import { cancelMontage, changeMontage, hearProgress, lengthsIn, makeMontage, montagePresets, type Progress, useMontage, type Wishes } from "./montages";
import { type Manifest, type Scene, timeOf, useSceneWords } from "./recorded_scenes";

const mostScenes = 12;

/** What the player did well, in the order of the match. */
const bestOf = (scenes: readonly Scene[]) => {
    const good = scenes.filter(({ filter_buckets: kinds }) => kinds?.includes("highlight"));
    const best = good.toSorted((one, other) => (other.priority ?? 0) - (one.priority ?? 0)).slice(0, mostScenes);
    return good.filter((scene) => best.includes(scene)).map(({ scene_id: id }) => id);
};

/** What the video is to show, and how. */
const Choose = ({ scenes, ...props }: {
    id: string;
    scenes: readonly Scene[];
    lengths: ReturnType<typeof lengthsIn>;
    before?: Wishes;
    failure?: Failure;
}) => {
    const t = useTexts(texts);
    const wordsOf = useSceneWords(props.id);
    const [wishes, setWishes] = useState<Wishes>(
        props.before ?? {
            scenes: bestOf(scenes),
            around: props.lengths[0]!,
            portrait: false,
            captions: true,
            fades: true,
            sound: true,
            hidesChat: false,
        },
    );
    const wish = (changed: Partial<Wishes>) => setWishes({ ...wishes, ...changed });
    const count = wishes.scenes.length;
    // In the order of the match, whenever they were chosen
    const choose = (scene: string, on: boolean) => {
        const next = scenes.map(({ scene_id: id }) => id).filter((id) => (id === scene ? on : wishes.scenes.includes(id)));
        if (next.length <= mostScenes) wish({ scenes: next });
    };
    const seconds = ([before, after]: readonly [number, number]) => String(before + after);
    return (
        <>
            <Choices
                label={t.which}
                options={Object.fromEntries(scenes.map((scene) => [scene.scene_id, `${matchTime(timeOf(scene))} ${wordsOf(scene)}`]))}
                chosen={(scene) => wishes.scenes.includes(scene)}
                change={choose}
            />
            <Row group label={t.length}>
                <Choice
                    label={t.length}
                    value={seconds(wishes.around)}
                    options={Object.fromEntries(props.lengths.map((around) => [seconds(around), t.seconds(seconds(around))]))}
                    change={(chosen) => wish({ around: props.lengths.find((around) => seconds(around) === chosen)! })}
                />
            </Row>
            <Row group label={t.shape}>
                <Choice
                    label={t.shape}
                    value={wishes.portrait ? "portrait" : "landscape"}
                    options={t.shapes}
                    change={(shape) => wish({ portrait: shape === "portrait" })}
                />
            </Row>
            <Row group label={t.having}>
                <Choices label={t.having} options={t.parts} chosen={(part) => wishes[part]} change={(part, on) => wish({ [part]: on })} />
            </Row>
            {props.failure && <p class="failed">{wordsFor(props.failure, t.errors)}</p>}
            <div class="review-buttons">
                <Button main disabled={!count} do={() => makeMontage(props.id, wishes)}>
                    {count ? t.make(count) : t.chooseFirst}
                </Button>
            </div>
        </>
    );
};

const Making = ({ id, progress = 0, isStopping }: { id: string; progress?: number; isStopping?: boolean }) => {
    const t = useTexts(texts);
    return (
        <>
            <p role="status">{isStopping ? t.stopping : t.making(percent(progress))}</p>
            <progress value={progress} />
            <div class="review-buttons">
                <Button disabled={isStopping} do={() => cancelMontage(id)}>
                    {t.cancel}
                </Button>
            </div>
        </>
    );
};

const Made = ({ id, file }: { id: string; file: string }) => {
    const t = useTexts(texts);
    return (
        <>
            <p role="status">{t.done(file)}</p>
            <div class="review-buttons">
                <Button main do={() => call("postgame_open_highlight_montage_folder", { gameId: Number(id) })}>
                    {t.folder}
                </Button>
                <Button do={() => changeMontage(id)}>{t.another}</Button>
            </div>
        </>
    );
};

/** Several scenes as one video among the player's own. */
export const Highlights = ({ id, manifest }: { id: string; manifest: Manifest }) => {
    const t = useTexts(texts);
    const { value: presets } = useSource(montagePresets(id));
    const { wishes, job, file, failure, ...state } = useMontage(id) ?? {};
    useEvent<Progress>("tarn:postgame-highlight-montage-progress", hearProgress);
    const scenes = manifest.scenes.filter(({ video_url: url, video_purpose: purpose }) => url && purpose === "user_playback_only");
    const lacksTool = presets?.available === false && presets.reason === "montage_ffmpeg_unavailable";
    if ((!presets?.available && !lacksTool) || !scenes.length) return null;
    return (
        <Section title={t.title} note={t.most(mostScenes)}>
            <div class="highlights">
                {!presets.available ? (
                    <State kind="empty" text={t.errors.montage_ffmpeg_unavailable} />
                ) : job ? (
                    <Making id={id} {...state} />
                ) : file ? (
                    <Made id={id} file={file} />
                ) : (
                    <Choose id={id} scenes={scenes} lengths={lengthsIn(presets.options)} before={wishes} failure={failure} />
                )}
            </div>
        </Section>
    );
};
