#pragma once
#include "vcl/forms/Forms.h"

class TButton;
class TLabel;

// A message with up to four buttons whose captions the caller chooses. The constructor asks:
//
//     int answer;
//     TForm_MessageBoxEx(nullptr, text, title, &answer, 1, "Replace", "Keep both", nullptr, nullptr);
//
// The answer is the number of the button, from 1, or Closed. The buttons end at the first null caption.
class TForm_MessageBoxEx : public TForm {
public:
    static constexpr int kClosed = -1;

    TForm_MessageBoxEx(TControl* owner, const char* text, const char* title, int* answer, int defaultButton,
                       const char* caption1, const char* caption2 = nullptr, const char* caption3 = nullptr,
                       const char* caption4 = nullptr);
    void DeclareControls() override;

    TButton *Button1 = nullptr, *Button2 = nullptr, *Button3 = nullptr, *Button4 = nullptr;
    TLabel* lbText = nullptr;

private:
    void Button1Click(TvclObject*) { Answer(1); }
    void Button2Click(TvclObject*) { Answer(2); }
    void Button3Click(TvclObject*) { Answer(3); }
    void Button4Click(TvclObject*) { Answer(4); }
    void Answer(int button);

    int answer_ = kClosed;
};
