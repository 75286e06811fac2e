#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "elements/lifetime/RefElemento.h"

// Puts an element on the desktop's clipboard and takes it back, also in another copy of the program.
//
// Other programs get its name as text. The record is "VGCF01,kind,0,identity,file name,1," and the element's
// stream with a zero; it ends in ",0,0" for an element that writes none. As that tells less than the element
// holds, what was copied here is pasted from a copy that is kept in memory, and another copy of the program
// gets tracks, routes and waypoints packed whole, once it asks for them. Main thread only.
class TClipboardObjsVarno {
public:
    using Elements = std::vector<std::unique_ptr<TElementoGPS>>;

    enum Placed : int { PlacedText = 0x02, PlacedRecord = 0x04, PlacedData = 0x10 };

    // Bits of Placed; 0: the clipboard can't be opened. `source`: the open element that `e` is a part of.
    int Copy(TElementoGPS& e, const char* options, TElementoGPS* source = nullptr);
    Elements Paste();                                  // none: there is nothing that can be read
    bool PastedIsOwn() const { return pastedIsOwn_; }  // else it comes from another window
    TElementoGPS* SourceOfPasted() const { return pastedIsOwn_ ? source_ : RefElemento(); }  // null: unknown
    void Cambia_Datums_Todo(int from, int to);  // of what was copied here
    bool Paste_Enabled();
    bool Paste_Enabled_Text();

    RefElemento lastMade;  // what the last paste of it has made

    static std::string RecordOf(TElementoGPS& e, const char* options, bool& hasData);
    static std::unique_ptr<TElementoGPS> ReadPasteElementoGPS(std::string_view record);
    // With all that their user and other programs have written. Empty: one is of a kind that only the record
    // keeps, or can't be read.
    static std::string Pack(const Elements& elements);
    static Elements Unpack(std::string_view packed);

private:
    // What was copied last.
    RefElemento source_;
    size_t record_ = 0;                 // its hash
    std::shared_ptr<Elements> copies_;  // empty: it is of a kind that only the record keeps
    bool pastedIsOwn_ = false;
};
