#include "view/clipboard/TClipboardObjsVarno.h"

#include <wx/app.h>
#include <wx/clipbrd.h>

#include <array>

#include "document/TDatos_VarnoGPS.h"
#include "elements/EachOf.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/io/TFicheroZKVdatos.h"
#include "vcl/toolkit/ClipboardWatch.h"
#include "view/tools/Insertion.h"

namespace {

constexpr char kMark[] = "VGCF01";
constexpr int kFirstStreamBytes = 100000;
enum Field { Mark, Kind, Unused, Identity, FileName, HasData, FieldCount };

constexpr char kRecordFormat[] = "VarnoGPS Clipboard Data Format";
wxDataFormat RecordFormat() { return wxDataFormat(kRecordFormat); }

bool HasDesktop() { return wxAppConsole::GetInstance() && wxAppConsole::GetInstance()->IsGUI(); }

// Events are handled while the clipboard's owner is asked, and one of them may ask again.
class OpenClipboard {
public:
    OpenClipboard() : open_(HasDesktop() && !wxTheClipboard->IsOpened() && wxTheClipboard->Open()) {}
    ~OpenClipboard() {
        if (open_) wxTheClipboard->Close();
    }
    explicit operator bool() const { return open_; }
    bool HoldsRecord() const { return open_ && wxTheClipboard->IsSupported(RecordFormat()); }

private:
    const bool open_;
};

std::string AsField(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c == ',' || c == '"'; }, '_');
    return text;
}

// Takes a field and its comma off the front; commas between quotes belong to it.
bool TakeField(std::string_view& rest, std::string& field) {
    bool quoted = false;
    for (size_t i = 0; i < rest.size() && rest[i]; i++) {
        if (rest[i] == '"') {
            quoted = !quoted;
        } else if (rest[i] == ',' && !quoted) {
            rest.remove_prefix(i + 1);
            return true;
        } else {
            field += rest[i];
        }
    }
    return false;
}

using Elements = std::vector<std::unique_ptr<TElementoGPS>>;

// Empty when one of them can't be copied.
Elements CopiesOf(const std::vector<TElementoGPS*>& all) {
    Elements copies;
    for (const TElementoGPS* e : all)
        if (!copies.emplace_back(CopyOf(*e))) return {};
    return copies;
}

// Of several elements, each by itself.
Elements TakeApart(std::unique_ptr<TElementoGPS> read) {
    Elements all;
    if (!read) return all;
    if (read->Tipo() != OBJ_Multiple) return all.push_back(std::move(read)), std::move(all);
    for (TElementoGPS* e : EachOf(*read)) {
        e->SetPadre(nullptr);
        all.emplace_back(e);
    }
    read->Vacia();
    return all;
}

DString TextOf(TElementoGPS& e) {
    DString text;
    e.Nom__Elemento(text);
    if (text.strlen()) return text;
    const std::string path = static_cast<const char*>(e.nombre);
    return DString(path.substr(path.rfind('/') + 1).c_str());
}

}  // namespace

std::string TClipboardObjsVarno::RecordOf(TElementoGPS& e, const char* options, bool& hasData) {
    const std::unique_ptr<TElementoGPS> standAlone(e.CreaElementoToCopy(options));
    TElementoGPS& placed = standAlone ? *standAlone : e;
    std::string record = std::string(kMark) + ',' + std::to_string(int(placed.Tipo())) + ",0," +
                         std::to_string(uint32_t(reinterpret_cast<uintptr_t>(&placed))) + ',' +
                         AsField(static_cast<const char*>(placed.nombre)) + ',';

    TFicheroZKVdatos memory(TFicheroZKV::MF_Write | TFicheroZKV::MF_Text, kFirstStreamBytes);
    TFicheroStreamElementoGPS stream(memory);
    stream.opciones = options;
    const bool written = placed.GravaStream(stream);
    int size = 0;
    const FileBuffer bytes = memory.Cierra_Retornando_Ptr(size);
    hasData = written && bytes;
    if (hasData)
        record.append("1,").append(reinterpret_cast<const char*>(bytes.get()), size_t(size));
    else
        record += "0,0";
    record += '\0';
    return record;
}

std::unique_ptr<TElementoGPS> TClipboardObjsVarno::ReadPasteElementoGPS(std::string_view record) {
    std::array<std::string, FieldCount> fields;
    for (std::string& field : fields)
        if (!TakeField(record, field)) return nullptr;
    if (fields[Mark] != kMark || !atoi(fields[HasData].c_str())) return nullptr;
    std::unique_ptr<TElementoGPS> e(
        TDatos_VarnoGPS::CreaElementoGPS(TTipoObjetoGPS(atoi(fields[Kind].c_str())), nullptr));
    if (!e) return nullptr;
    e->nombre = TStringNomFitx(fields[FileName].c_str());

    if (record.ends_with('\0')) record.remove_suffix(1);
    TFicheroZKVdatos memory(TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, record.data(), int(record.size()));
    TFicheroStreamElementoGPS stream(memory);
    if (!e->LeeStream(stream)) return nullptr;
    return e;
}

int TClipboardObjsVarno::Copy(TElementoGPS& e, const char* options, TElementoGPS* source) {
    const OpenClipboard clipboard;
    if (!clipboard) return 0;
    const std::unique_ptr<TElementoGPS> standAlone(e.CreaElementoToCopy(options));
    TElementoGPS& placed = standAlone ? *standAlone : e;
    bool hasData = false;
    const std::string record = RecordOf(placed, options, hasData);
    const DString text = TextOf(e);

    auto* const forms = new wxDataObjectComposite;
    auto* const own = new wxCustomDataObject(RecordFormat());
    own->SetData(record.size(), record.data());
    forms->Add(own, true);
    if (const wxString name = text; !name.empty()) forms->Add(new wxTextDataObject(name));
    if (!wxTheClipboard->SetData(forms)) return 0;
    source_ = source ? source : &e;
    lastMade = {};
    record_ = std::hash<std::string_view>()(record);
    copies_ = hasData ? CopiesOf(EachOf(placed)) : Elements();
    ClipboardWatch::Get().Heard({kRecordFormat, text.strlen() ? ClipboardWatch::kText : ""});
    return PlacedRecord | (text.strlen() ? PlacedText : 0) | (hasData ? PlacedData : 0);
}

Elements TClipboardObjsVarno::Paste() {
    const OpenClipboard clipboard;
    if (!clipboard.HoldsRecord()) return {};
    wxCustomDataObject record(RecordFormat());
    if (!wxTheClipboard->GetData(record)) return {};
    const std::string_view bytes(static_cast<const char*>(record.GetData()), record.GetSize());
    pastedIsOwn_ = std::hash<std::string_view>()(bytes) == record_;
    std::vector<TElementoGPS*> kept;
    for (const auto& copy : copies_) kept.push_back(copy.get());
    return pastedIsOwn_ && !kept.empty() ? CopiesOf(kept) : TakeApart(ReadPasteElementoGPS(bytes));
}

bool TClipboardObjsVarno::Paste_Enabled() {
    return HasDesktop() && ClipboardWatch::Get().Offers(kRecordFormat);
}

bool TClipboardObjsVarno::Paste_Enabled_Text() { return HasDesktop() && ClipboardWatch::Get().OffersText(); }
