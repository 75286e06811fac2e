#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/DString.h"
#include "geo/plane/TPointIG.h"

class TCampos;
class TVisor_VarnoGPS;
struct TPuntoCoord;

// What the map view says about the place under the mouse: in the status bar, and in hints.
class StatusTexts {
public:
    enum Labels { LABELS_None, LABELS_Names, LABELS_Abbreviations };

    explicit StatusTexts(TVisor_VarnoGPS& view) : view_(view) {}

    void Calcula_Datos_Ptr_Status(const TPointIG& mouse);  // a pixel beside the world keeps the last place
    void Actu_Barras_Status();
    void Actu_Barra_Status_MovingMap();
    void SetStatusBar1(const DString& text);
    void TellFailedMaps();  // why a web map stays empty, once
    // Stands in place of what lies under the mouse for a while, beside what is being told already. What is
    // only about a file, `source`, follows the place.
    void Tell(const DString& text, bool first, const std::string& source = "");
    void Withdraw(const DString& text);        // it no longer holds
    void TellWhoReturns(const DString& text);  // that a long job has ended: waits for MouseMoved
    void MouseMoved();
    void DropOldNotices();  // each second
    void ForgetChanges();   // what was told of the last one doesn't hold when it is undone
    void ForgetNotices();   // what was told is in another language
    // Appends the fields that have a value. Null separates them by a blank.
    void Obten_String_Campos(DString& text, const TCampos& fields, Labels labels, const char* separator);

    bool Hint_Mapa_2D(DString& text);  // of the pointed element; false: there is none
    // Of a place that was clicked. It may play the attachment of what lies there, and move the place to where
    // that wants its hint.
    void Hint_Elemento_Modo(DString& text, TPuntoCoord& place);

private:
    void Actu_Barra_Status_1();
    struct Notice {
        std::string text, source;
        std::optional<unsigned> until;  // a tick count; without one it stays as long as it holds
    };
    void ShowNotices(DString all = {});  // after that text
    void ElementHint(DString& text, TPuntoCoord& place);

    TVisor_VarnoGPS& view_;
    std::map<std::string, std::string> told_;  // the last reason of each map's file
    std::vector<Notice> telling_;
    bool portFails_ = false;
};
