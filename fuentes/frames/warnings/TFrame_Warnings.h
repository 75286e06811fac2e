#pragma once
#include <vector>
#include "vcl/forms/Forms.h"

class TListBox;
class TMenuItem;

// The list of the program's numbered warnings, for developers. Its menu silences a number or stops the
// debugger at it (files/Warning_VarnoGPS.h).
class TFrame_Warnings : public TFrame {
public:
    explicit TFrame_Warnings(TControl* parent) : TFrame(parent) { Create_wx(parent); }
    void DeclareControls() override;

    void NewWarining(int number, const DString& text);

    void MenuQuitarClick(TvclObject*);
    void MenuIgnorarClick(TvclObject*);
    void MenuDebugNextTimeClick(TvclObject*);
    void MenuClearAllClick(TvclObject*);
    void MenuCopyClick(TvclObject*);
    void MenuCopyAllClick(TvclObject*);

    TListBox* ListBoxWarnings = nullptr;
    TMenuItem* MenuDebugNextTime = nullptr;

private:
    void ListBoxWarningsContextPopup(TvclObject*, const TPointIG&, bool&);
    int Selected() const;  // -1: none
    void Remove(int line);

    std::vector<int> numbers_;  // of the lines
};
