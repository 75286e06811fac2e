#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "elements/lifetime/RefElemento.h"

// Puts an element on the desktop's clipboard and takes it back, also in another copy of the program.
//
// Other programs get its name as text. The record is "VGCF01,kind,0,identity,file name,1," and the element's
// stream with a zero; it ends in ",0,0" for an element that writes none. Main thread only.
class TClipboardObjsVarno {
public:
    enum Placed : int { PlacedText = 0x02, PlacedRecord = 0x04, PlacedData = 0x10 };

    // Bits of Placed; 0: the clipboard can't be opened. `source`: the open element that `e` is a part of.
    int Copy(TElementoGPS& e, const char* options, TElementoGPS* source = nullptr);
    int Cut(TElementoGPS& e) { return Copy(e, ""); }  // the caller removes it
    std::unique_ptr<TElementoGPS> Paste();            // null: there is none that can be read
    TElementoGPS* SourceOfPasted() const { return pastedIsOwn_ ? source_ : RefElemento(); }  // null: unknown
    bool Paste_Enabled();
    bool Paste_Enabled_Text();

    RefElemento lastMade;  // what the last paste of it has made

    static std::string RecordOf(TElementoGPS& e, const char* options, bool& hasData);
    static std::unique_ptr<TElementoGPS> ReadPasteElementoGPS(std::string_view record);

private:
    RefElemento source_;  // of what was copied last, whose record begins so:
    std::string copied_;
    bool pastedIsOwn_ = false;
};
