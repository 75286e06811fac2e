#pragma once
#include <memory>
#include <string>
#include <string_view>

class TElementoGPS;

// Puts an element on the desktop's clipboard and takes it back, also in another copy of the program.
//
// Other programs get its name as text. The record is "VGCF01,kind,0,identity,file name,1," and the element's
// stream with a zero; it ends in ",0,0" for an element that writes none. Main thread only.
class TClipboardObjsVarno {
public:
    enum Placed : int { PlacedText = 0x02, PlacedRecord = 0x04, PlacedData = 0x10 };

    int Copy(TElementoGPS& e, const char* options);   // bits of Placed; 0: the clipboard can't be opened
    int Cut(TElementoGPS& e) { return Copy(e, ""); }  // the caller removes it
    std::unique_ptr<TElementoGPS> Paste();            // null: there is none that can be read
    bool Paste_Enabled();
    bool Paste_Enabled_Text();

    static std::string RecordOf(TElementoGPS& e, const char* options, bool& hasData);
    static std::unique_ptr<TElementoGPS> ReadPasteElementoGPS(std::string_view record);
};
