#pragma once
#include "frames/shell/TGestorFormsPpal.h"

class TFrame_Warnings;

// The panel that lists warnings in prototype mode. It opens at the bottom with the first one.
class TCFrame_Warnings : public TFrameFlotante {
public:
    static void Report(TGestorFormsPpal& frames, int number, const DString& text);  // opens it when needed
    void NewWarining(int number, const DString& text);

    void Construct() override;
    void GetTitle(DString& title) override;
    TFrame* GetFrame() override;
    void GetRecomendedSizes(int& width, int& height) override { width = 0, height = 50; }
    void TranslateTexts() override;

private:
    TFrame_Warnings* frame_ = nullptr;
};
