import * as hearing from "../../shared/hearing_texts";

const zh = {
    again: "请稍后再问一次。",
    questions: {
        not_question: "这个我答不了。可以问我：龙什么时候刷、接不接，线推不推，谁打得过，一套多少伤害，会不会被抓，要不要去支援。",
        question_invalid: "这个我答不了。可以问我：龙什么时候刷、接不接，线推不推，谁打得过，一套多少伤害，会不会被抓，要不要去支援。",
        service_unavailable: "现在答不了问题：服务没有回应。",
        live_client_unavailable: "现在看不到对局的数据，等一下再问我。",
    } as Partial<Record<string, string>>,
    hears: "正在听…",
    reads: "正在识别…",
    // What has none here is of no interest to the player: he has left the game, or spoken again.
    troubles: {
        ...hearing.zh,
        notSetUp: "要和教练说话，请在对局后到设置里下载语音识别。",
        recording_too_short: "说得太短，请按住按键把话说完。",
    } as Partial<Record<string, string>>,
};

const en: typeof zh = {
    again: "Ask again in a moment.",
    questions: {
        not_question: "I can't answer that. Ask me when dragon comes or whether to take it, whether to push, whom you can beat, what your combo does, whether you may be ganked, or whether to join a fight.",
        question_invalid: "I can't answer that. Ask me when dragon comes or whether to take it, whether to push, whom you can beat, what your combo does, whether you may be ganked, or whether to join a fight.",
        service_unavailable: "I can't answer questions right now: the service doesn't respond.",
        live_client_unavailable: "I can't see the match right now. Ask me again in a moment.",
    },
    hears: "Listening…",
    reads: "Understanding…",
    troubles: {
        ...hearing.en,
        notSetUp: "To talk to the coach, download speech recognition in the settings after the match.",
        recording_too_short: "That was too short. Hold the key until you have finished.",
    },
};

export const texts = { zh, en };
