#pragma once

// What a message box shows, and what it answers. The flags are one set of buttons, plus at most one picture.
// Scripts and plug-ins know these numbers too.

enum MessageBoxFlags : int {
    MB_Ok = 0,
    MB_OkCancel = 1,
    MB_YesNoCancel = 3,
    MB_YesNo = 4,
    MB_ButtonsMask = 0x0F,

    MB_Error = 16,
    MB_Question = 32,
    MB_Warning = 48,
    MB_Information = 64,
    MB_PictureMask = 0x70,

    MB_Silent = 1 << 30,  // nothing is shown, and the answer is Ok
};

enum MessageBoxAnswer : int {
    ANSWER_None = 0,
    ANSWER_Ok = 1,
    ANSWER_Cancel = 2,
    ANSWER_Yes = 6,
    ANSWER_No = 7,
};
