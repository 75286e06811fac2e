/*
 * Looks up a postal address in the indexes of the maps and lets the user pick one of the hits. The
 * fields become a TGeoCode that is searched as it was filled in; only when this finds nothing are
 * the fields read again as one line of text. The hits gather in results_, in the same order as the
 * lines of the list, so the index of the chosen line yields the address. Ejecuta shows the frame
 * in a modal window and must read the result before that window, which owns the frame, goes out of
 * scope.
 */
#include "dialogs/search/TFrame_GeoCodes.h"

#include <algorithm>

#include "dialogs/TForm_Show_Frame.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/TGeoCode.h"
#include "geocoding/TypedAddress.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/lists/Lists.h"

namespace {

constexpr int kMostResults = 20;

// A street is kept under its town's whole name, of which only the beginning may have been typed.
std::vector<DString> TownsLike(TDatos_VarnoGPS& document, TGeoCode typed) {
    // Without the street the query is for towns alone, and their names come back in full.
    typed.street = "";
    VectorP<TGeoCode> found(kMostResults, kMostResults, true);
    DString ignored;
    document.Geocode_a_Coords(typed, found, 0, kMostResults, ignored);
    std::vector<DString> towns;
    for (const TGeoCode& town : found)
        if (!town.IsMoreMarker() && town.city.strlen()) towns.push_back(town.city);
    return towns;
}

// Tries the query as it stands. Only if it has both town and street and finds nothing is it
// repeated with the full name of each matching town, up to the first that yields hits: "Barc" with
// "Balmes" is asked again as "Barcelona" with "Balmes".
void Search(TDatos_VarnoGPS& document, TGeoCode query, int flags, VectorP<TGeoCode>& found, DString& next) {
    document.Geocode_a_Coords(query, found, flags, kMostResults, next);
    if (found.Numero() || !query.city.strlen() || !query.street.strlen()) return;
    for (const DString& town : TownsLike(document, query)) {
        query.city = town;
        document.Geocode_a_Coords(query, found, flags, kMostResults, next);
        if (found.Numero()) return;
    }
}

// As the search box reads it: the number may stand behind the street, or the whole address in one field.
std::vector<TGeoCode> ReadAsLine(const TGeoCode& typed) {
    // Joins the fields as one would type them: street Balmes, number 12, postcode 08008 and city
    // Barcelona give "Balmes 12, 08008, Barcelona".
    DString line = typed.street;
    if (typed.streetnum > 0) line << " " << typed.streetnum;
    for (const DString& part : {typed.postcode, typed.city})
        if (part.strlen()) line << (line.strlen() ? ", " : "") << part;
    // The line is read as a town only if no street was typed; those readings then come first.
    std::vector<TGeoCode> readings = typed.street.strlen() ? std::vector<TGeoCode>() : ReadTypedTown(line);
    std::ranges::move(ReadTypedAddress(line), std::back_inserter(readings));
    // A reading is worth a search only if it has found a number or a postcode. If a street was
    // typed, the reading's street must be part of it, so that a piece of the town is not searched
    // as a street.
    std::erase_if(readings, [&](const TGeoCode& reading) {
        const bool tellsMore = reading.streetnum > 0 || reading.postcode.strlen();
        return !tellsMore || (typed.street.strlen() && typed.street.strstr(reading.street) < 0);
    });
    // The country is not part of the line, so it has to be carried over.
    for (TGeoCode& reading : readings) reading.country = typed.country;
    return readings;
}

}  // namespace

bool TFrame_GeoCodes::Ejecuta(TDatos_VarnoGPS* document, TGeoCode& address) {
    // Holds on to the maps that were asked until this method returns, so that they stay at hand
    // from one search to the next.
    std::shared_ptr<TCjtoCharts::AskedMaps> asked;  // at every letter
    if (document) document->Mapas().mapIndex->NoticeNewFiles(), asked = document->Mapas().KeepAskedMaps();
    TForm_Show_Frame host;
    auto* frame = new TFrame_GeoCodes(&host, document);  // the host's
    frame->host_ = &host;
    host.Caption = PtrIdiomaDef->DudazUZI[21600];  // "Find an address"
    // Put off until events are handled, when the window is up and can take the focus.
    frame->CallAfter([frame] { frame->EditCity->wxTextCtrl::SetFocus(), frame->BotOk->SetDefault(); });
    if (host.ShowModalFrame(frame, false) != ANSWER_Ok) return false;
    // The index is valid here, because BotOkClick ends the window only on an existing line.
    address = frame->results_[frame->ListViewResults->ItemIndex];
    if (!document) return true;
    document->Mapas().OpenMapOf(address);
    VectorS<DString> countries;
    int usual;
    Config->Mapa.DefaultCountry = DString(frame->ComboBoxPais->Text).c_str();
    document->GetCountryList(countries, usual);  // the window begins with it next time
    return true;
}

TFrame_GeoCodes::TFrame_GeoCodes(TControl* parent, TDatos_VarnoGPS* document)
    : TFrame(parent), document_(document), results_(100, 100, true) {
    Create_wx(parent);
    VectorS<DString> countries;
    int usual = -1;
    if (document) document->GetCountryList(countries, usual);
    for (const DString& country : countries) ComboBoxPais->Items->Add(country);
    // Falls back to the first country when none is known as the usual one.
    if (countries.Numero()) ComboBoxPais->ItemIndex = std::max(usual, 0);
    // With no results yet, this disables the OK button.
    Muestra_Resultados();
}

TFrame_GeoCodes::~TFrame_GeoCodes() = default;

void TFrame_GeoCodes::DeclareControls() {
    Find(ComboBoxPais, "ComboBoxPais");
    Find(EditCity, "EditCity");
    Find(EditPostCode, "EditPostCode");
    Find(EditStreetName, "EditStreetName");
    Find(EditNumber, "EditNumber");
    Find(ListViewResults, "ListViewResults");
    Find(LabelKeyboardPDA, "LabelKeyboardPDA");
    Find(BotOk, "BotOk");
    DeclareEventVCL(&TFrame_GeoCodes::BotCalculaSitiosClick, "TFrame_GeoCodes::BotCalculaSitiosClick");
    DeclareEventVCL(&TFrame_GeoCodes::BotOkClick, "TFrame_GeoCodes::BotOkClick");
    DeclareEventVCL(&TFrame_GeoCodes::EditKeyDown, "TFrame_GeoCodes::EditKeyDown");
}

void TFrame_GeoCodes::BotCalculaSitiosClick(TvclObject*) {
    if (!document_) return;
    TGeoCode query;
    query.country = ComboBoxPais->Text;
    query.city = EditCity->Text;
    query.street = EditStreetName->Text;
    query.postcode = EditPostCode->Text;
    // An empty field leaves the number as TGeoCode sets it, instead of making it 0.
    if (!EditNumber->IsEmpty()) query.streetnum = DString(EditNumber->Text).atoi();

    DString nextLetters;
    // Has to come before the searches, since each of them runs only while there are no results.
    results_.Vacia();
    // Goes through the ways of finding a street in their order and stops at the first that yields
    // something. The same test makes the remaining readings of the line pass without a search.
    const auto search = [&](const TGeoCode& address) {
        for (const int how : kWaysToFindStreets)
            if (!results_.Numero())
                Search(*document_, address, SEARCH_Positions | how, results_, nextLetters);
    };
    search(query);
    if (!results_.Numero()) std::ranges::for_each(ReadAsLine(query), search);
    const bool hasTown = query.city.strlen() || query.postcode.strlen();
    DString note;
    // The last entry may be a marker that there are more hits than were fetched. Only then, or
    // without any hit, are the possible next letters shown, as they help to narrow the search.
    const int last = results_.Numero() - 1;
    const bool areAll = last >= 0 && !results_[last].IsMoreMarker();
    // "Next letter:"
    if (nextLetters.strlen() && !areAll)
        note << PtrIdiomaDef->DudazUZI[21610] << " " << nextLetters;
    else if (!results_.Numero() && query.street.strlen() && !hasTown && query.country.strlen())
        note = PtrIdiomaDef->DudazUZI[21613];  // "Type the city, too."
    else if (!results_.Numero() && (hasTown || query.street.strlen()))
        note = PtrIdiomaDef->DudazUZI[21611];  // "Nothing was found on the maps with an address index."
    LabelKeyboardPDA->Caption = note;
    Muestra_Resultados();
}

// Enter in any field searches, and goes on to what it has found; left to the window, it would choose the
// first hit at once. Escape closes the window, as without this handler.
void TFrame_GeoCodes::EditKeyDown(TvclObject*, unsigned short& key, TShiftState) {
    if (key == WXK_ESCAPE && host_) return void(host_->Close());
    if (key != WXK_RETURN) return;
    key = 0;
    BotCalculaSitiosClick(nullptr);
    // Without hits the focus stays in the field, ready for a correction.
    if (results_.Numero()) ListViewResults->wxVListBox::SetFocus();
}

void TFrame_GeoCodes::Muestra_Resultados() {
    ListViewResults->Items->Clear();
    for (const TGeoCode& address : results_) {
        DString text, position;
        address.A_StrTot(text, true);
        if (address.position.Rellenado()) address.position.Coord_a_String(position);
        ListViewResults->Items->Add(text << "  " << position);
    }
    // The first hit is preselected, so that a second Enter can accept it.
    if (results_.Numero()) ListViewResults->ItemIndex = 0;
    BotOk->Enabled = results_.Numero() > 0;
}

void TFrame_GeoCodes::BotOkClick(TvclObject*) {
    const int line = ListViewResults->ItemIndex;
    // No line may be selected, and the marker for further hits is no address; in both cases the
    // window stays open.
    if (host_ && results_.Existe(line) && !results_[line].IsMoreMarker()) host_->Finish();
}
