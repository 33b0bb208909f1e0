import type { zh } from "./hearing_texts";

type Trouble = keyof typeof zh | "notSetUp" | "microphoneLost" | "quiet";

// What the program says of it is a code or a text: in Chinese, but why nothing could begin also in English. Several mean
// the same to the player.
const troubles: Partial<Record<string, Trouble>> = {
    "没有找到可用的麦克风": "noMicrophone",
    "No usable microphone was found.": "noMicrophone",
    "无法读取麦克风列表": "noMicrophone",
    "Could not read the microphone list.": "noMicrophone",
    "麦克风无法开始采集": "microphoneTaken",
    "The microphone could not start capturing.": "microphoneTaken",
    "麦克风没有成功开始录音": "microphoneTaken",
    "The microphone did not start recording.": "microphoneTaken",
    "麦克风连接中断，正在尝试恢复": "microphoneLost",
    "麦克风已静音，请先开启语音输入": "quiet",
    "The microphone is muted. Switch voice input on first.": "quiet",
    "本地语音组件尚未安装": "notSetUp",
    "请先准备本地语音组件": "notSetUp",
    "Set up local speech recognition first.": "notSetUp",
    "没有听到清晰的话，请再说一次": "unclear",
    "本地语音识别启动失败": "recognitionNotStarted",
    "本地英语识别启动失败": "englishNotStarted",
    "本地语音识别任务异常结束": "recognitionFailed",
    "自动听组件下载失败": "detectorNotFetched",
    "自动听组件下载中断": "detectorNotFetched",
    "无法创建自动听组件目录": "detectorNotSaved",
    "无法保存自动听组件": "detectorNotSaved",
    "自动听组件安装失败": "detectorNotSaved",
    "自动听组件大小校验失败": "detectorDamaged",
    "自动听组件大小异常": "detectorDamaged",
    "自动听组件校验失败": "detectorDamaged",
    "自动听组件尚未安装": "detectorNotStarted",
    "无法读取自动听组件": "detectorNotStarted",
    "自动听组件启动失败": "detectorNotStarted",
};
const notRecovered = "麦克风恢复失败：";

/** The name of what kept the program from hearing or understanding the player. */
export const hearingTrouble = (code: string): string => troubles[code.replace(notRecovered, "")] ?? code;
