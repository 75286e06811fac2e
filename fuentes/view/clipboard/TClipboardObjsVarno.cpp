/*
 * Puts elements on the system clipboard in several forms and makes elements of them again: a
 * record that carries the element's own stream, gpx files packed for another running copy of the
 * program, and the name as plain text. Copy also keeps copies in memory with a hash of the record,
 * and Paste compares that hash with the record it finds. If they agree, it copies the kept
 * elements; otherwise it tries the packed files, and the record is the last resort. Copy and Paste
 * open the clipboard for themselves and give nothing when they can't.
 */
#include "view/clipboard/TClipboardObjsVarno.h"

#include <wx/app.h>
#include <wx/clipbrd.h>

#include <array>
#include <fstream>

#include "document/TDatos_VarnoGPS.h"
#include "elements/EachOf.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/io/DiskPath.h"
#include "files/io/TFicheroZKVdatos.h"
#include "formats/RelativeLinks.h"
#include "vcl/toolkit/ClipboardWatch.h"
#include "view/files/ElementFiles.h"
#include "view/tools/Insertion.h"
#include "waypoints/TBalizas.h"

namespace {

constexpr char kMark[] = "VGCF01";
constexpr int kFirstStreamBytes = 100000;
// In the order that RecordOf writes and ReadPasteElementoGPS takes them. A comma ends each one,
// also the last, and the stream follows it. Unused is written as 0, and reading ignores it and
// Identity.
enum Field { Mark, Kind, Unused, Identity, FileName, HasData, FieldCount };

// Other running copies of the program find the data by these names, so a changed name ends the
// exchange with them.
constexpr char kRecordFormat[] = "VarnoGPS Clipboard Data Format";
constexpr char kPackedFormat[] = "VarnoGPS Clipboard Packed Elements";
constexpr char kNothing[] = "-";  // the toolkit takes no empty answer
wxDataFormat RecordFormat() { return wxDataFormat(kRecordFormat); }
wxDataFormat PackedFormat() { return wxDataFormat(kPackedFormat); }

bool HasDesktop() { return wxAppConsole::GetInstance() && wxAppConsole::GetInstance()->IsGUI(); }

// Events are handled while the clipboard's owner is asked, and one of them may ask again.
class OpenClipboard {
public:
    // A nested one finds the clipboard opened already and stays false. As it didn't open the
    // clipboard, its destructor doesn't close it under the outer one.
    OpenClipboard() : open_(HasDesktop() && !wxTheClipboard->IsOpened() && wxTheClipboard->Open()) {}
    ~OpenClipboard() {
        if (open_) wxTheClipboard->Close();
    }
    explicit operator bool() const { return open_; }
    // Of one of our formats. False: it doesn't hold that.
    bool Get(const wxDataFormat& format, std::string& bytes) const {
        if (!open_ || !wxTheClipboard->IsSupported(format)) return false;
        wxCustomDataObject data(format);
        if (!wxTheClipboard->GetData(data)) return false;
        // The size is given because a packed answer has zeros between its fields, where a plain C
        // string would end.
        bytes.assign(static_cast<const char*>(data.GetData()), data.GetSize());
        return true;
    }

private:
    const bool open_;
};

// Keeps a file name from being split when the record is read. `Lake "A", north` becomes `Lake _A__
// north`, and the pasted element has that name.
std::string AsField(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c == ',' || c == '"'; }, '_');
    return text;
}

// Takes a field and its comma off the front; commas between quotes belong to it.
bool TakeField(std::string_view& rest, std::string& field) {
    // The quotes themselves are dropped. A zero or the end before a comma means false, and `rest`
    // is not shortened then, though `field` may have got characters.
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

using Elements = TClipboardObjsVarno::Elements;

// Empty when one of them can't be copied.
Elements CopiesOf(const std::vector<TElementoGPS*>& all) {
    Elements copies;
    for (const TElementoGPS* e : all)
        if (!copies.emplace_back(CopyOf(*e))) return {};
    return copies;
}

// Of several elements, each by itself.
Elements TakeApart(std::unique_ptr<TElementoGPS> read) {
    // A single element is a list of one, and null an empty list. The members of a set pass to the
    // list, so they lose their parent and the set is emptied before it is destroyed.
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

// Packed only when another copy of the program asks, which few copies ever meet.
class PackedLater : public wxDataObjectSimple {
public:
    // The reference is weak because the clipboard may hold this object longer than the copies
    // live. Once they are replaced, an answer that wasn't packed before is "-".
    explicit PackedLater(std::weak_ptr<const Elements> copies)
        : wxDataObjectSimple(PackedFormat()), copies_(std::move(copies)) {}
    size_t GetDataSize() const override {
        if (const auto copies = copies_.lock(); copies && packed_.empty())
            packed_ = TClipboardObjsVarno::Pack(*copies);
        if (packed_.empty()) packed_ = kNothing;
        return packed_.size();
    }
    // Asking for the size packs the elements first, so the bytes are there whichever method the
    // toolkit calls first.
    bool GetDataHere(void* to) const override { return packed_.copy(static_cast<char*>(to), GetDataSize()); }

private:
    const std::weak_ptr<const Elements> copies_;
    mutable std::string packed_;
};

class TemporaryFile {
public:
    explicit TemporaryFile(const char* extension)
        : name(GestorArchivosTemporales.Nuevo(extension)), own_(name) {}
    // Writing may have changed the extension in `name`. That file is deleted here, while the
    // manager gets back the name that it gave out.
    ~TemporaryFile() {
        if (name != own_) TFitxUtils::Delete_File(name);
        GestorArchivosTemporales.Fin(own_);
    }
    TemporaryFile(const TemporaryFile&) = delete;

    TStringNomFitx name;  // may get another extension

private:
    // Must stay declared after `name`, from which it is initialised.
    const TStringNomFitx own_;
};

DString TextOf(TElementoGPS& e) {
    DString text;
    e.Nom__Elemento(text);
    if (text.strlen()) return text;
    // Without a slash, rfind gives npos, and adding 1 makes it 0, so the whole name is taken.
    // "/maps/lake.gpx" gives "lake.gpx".
    const std::string path = static_cast<const char*>(e.nombre);
    return DString(path.substr(path.rfind('/') + 1).c_str());
}

}  // namespace

// Gives "VGCF01,kind,0,identity,name,1," with the stream and a zero after it. If the element can't
// be written, "0,0" stands in place of "1," and the stream: the second 0 is there so that a comma
// ends the field before it. `hasData` tells which of them it is.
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

// Taking the six fields off the front leaves just the stream in `record`. Null when the mark
// differs, there is no data, the kind can't be made, or the stream can't be read.
std::unique_ptr<TElementoGPS> TClipboardObjsVarno::ReadPasteElementoGPS(std::string_view record) {
    std::array<std::string, FieldCount> fields;
    for (std::string& field : fields)
        if (!TakeField(record, field)) return nullptr;
    if (fields[Mark] != kMark || !atoi(fields[HasData].c_str())) return nullptr;
    std::unique_ptr<TElementoGPS> e(
        TDatos_VarnoGPS::CreaElementoGPS(TTipoObjetoGPS(atoi(fields[Kind].c_str())), nullptr));
    if (!e) return nullptr;
    e->nombre = TStringNomFitx(fields[FileName].c_str());

    // RecordOf ends the record with this zero, which is no part of the stream.
    if (record.ends_with('\0')) record.remove_suffix(1);
    TFicheroZKVdatos memory(TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, record.data(), int(record.size()));
    TFicheroStreamElementoGPS stream(memory);
    if (!e->LeeStream(stream)) return nullptr;
    return e;
}

// A file for each, and one for waypoints that follow each other. Before it stand these, each with a zero.
enum PackedField { PackedKind, PackedName, PackedExtension, PackedSize, PackedFieldCount };

// One element of another kind makes Pack give nothing for the whole list, and whoever pastes it
// falls back on the record.
static bool IsPacked(TTipoObjetoGPS kind) {
    return kind == OBJ_Track || kind == OBJ_Route || kind == OBJ_WaypointFile || kind == OBJ_Waypoint;
}

static bool PackFile(std::string& packed, TTipoObjetoGPS kind, TElementoGPS& e) {
    TemporaryFile file("gpx");
    if (DString error; !WriteGpxCopy(e, nullptr, file.name, error)) return false;
    std::ifstream written(DiskPath(file.name), std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(written), {});
    // The extension is taken after writing, which may have changed it, so that Unpack can give its
    // file the same one. The size comes last, because the bytes may hold zeros and need it to be
    // delimited.
    for (const std::string& field : {std::to_string(int(kind)), std::string(e.nombre.View()),
                                     std::string(file.name.extension().View()), std::to_string(bytes.size())})
        packed.append(field) += '\0';
    packed += bytes;
    return !bytes.empty();
}

// A track, two waypoints and a route become three files, in that order. The kind written for the
// middle one stays OBJ_Waypoint, which tells Unpack to give its waypoints singly and not as a set.
std::string TClipboardObjsVarno::Pack(const Elements& elements) {
    std::string packed;
    for (size_t i = 0; i < elements.size();) {
        const TTipoObjetoGPS kind = elements[i]->Tipo();
        if (!IsPacked(kind)) return {};
        TBalizas waypoints;
        for (; i < elements.size() && elements[i]->Tipo() == OBJ_Waypoint; i++)
            waypoints.Anyade(*CopyFor(waypoints, static_cast<TBaliza&>(*elements[i])).release(), -1, false);
        // For waypoints the loop above has moved `i` past the run already; for the others it moves
        // on here.
        if (!PackFile(packed, kind, kind == OBJ_Waypoint ? waypoints : *elements[i++])) return {};
    }
    return packed;
}

// All or nothing: an unknown kind or a file that can't be read drops also what was unpacked before
// it, and Paste then turns to the record.
Elements TClipboardObjsVarno::Unpack(std::string_view packed) {
    Elements elements;
    while (!packed.empty() && packed != kNothing) {
        std::array<std::string, PackedFieldCount> fields;
        for (std::string& field : fields) {
            field = packed.substr(0, packed.find('\0'));
            // The zero goes with its field: of "12", a zero and "ab", three bytes are removed and
            // "ab" stays. The minimum keeps within the data when the last zero is lacking.
            packed.remove_prefix(std::min(field.size() + 1, packed.size()));
        }
        const auto kind = TTipoObjetoGPS(atoi(fields[PackedKind].c_str()));
        const auto fileKind = kind == OBJ_Waypoint ? OBJ_WaypointFile : kind;
        // A size beyond the end is cut to the bytes that are left.
        const std::string_view bytes = packed.substr(0, strtoull(fields[PackedSize].c_str(), nullptr, 10));
        packed.remove_prefix(bytes.size());
        if (!IsPacked(kind)) return {};

        TemporaryFile file(fields[PackedExtension].c_str());
        // The stream is a temporary, so the file is closed at the end of this statement, before it
        // is read below.
        std::ofstream(DiskPath(file.name), std::ios::binary) << bytes;
        VectorP<TElementoGPS> read;
        if (!ReadGpxCopy(fileKind, file.name, read)) return {};
        for (TElementoGPS& e : read) {
            if (e.Tipo() != fileKind) continue;
            e.nombre = fields[PackedName].c_str();
            if (kind == fileKind)
                elements.push_back(CopyOf(e));
            else
                for (const TBaliza& waypoint : static_cast<TBalizas&>(e))
                    elements.push_back(CopyOf(waypoint));
        }
    }
    return elements;
}

// The kept copies are in no document, so they must be converted here too, or a later paste would
// bring in positions of the former datum.
void TClipboardObjsVarno::Cambia_Datums_Todo(int from, int to) {
    if (!copies_) return;
    for (const auto& copy : *copies_) copy->Cambia_Datums_Todo(from, to);
}

// Answers which forms were placed, as bits, or 0 when the clipboard took nothing. `source` is the
// element that the user meant, when `e` is only a part of it or a set gathered for this copy.
int TClipboardObjsVarno::Copy(TElementoGPS& e, const char* options, TElementoGPS* source) {
    const OpenClipboard clipboard;
    if (!clipboard) return 0;
    const std::unique_ptr<TElementoGPS> standAlone(e.CreaElementoToCopy(options));
    TElementoGPS& placed = standAlone ? *standAlone : e;
    bool hasData = false;
    const std::string record = RecordOf(placed, options, hasData);
    const DString text = TextOf(e);

    // The composite owns the forms added to it, and SetData takes the composite over, even when it
    // fails. None of them is deleted here.
    auto* const forms = new wxDataObjectComposite;
    auto* const own = new wxCustomDataObject(RecordFormat());
    own->SetData(record.size(), record.data());
    forms->Add(own, true);
    // PackedLater has only a weak reference, so the copies live on through `copies_`, which is set
    // below once the clipboard has taken the forms.
    auto copies = std::make_shared<Elements>(hasData ? CopiesOf(EachOf(placed)) : Elements());
    forms->Add(new PackedLater(copies));
    if (const wxString name = text; !name.empty()) forms->Add(new wxTextDataObject(name));
    if (!wxTheClipboard->SetData(forms)) return 0;
    source_ = source ? source : &e;
    lastMade = {};
    record_ = std::hash<std::string_view>()(record);
    copies_ = std::move(copies);
    ClipboardWatch::Get().Heard({kRecordFormat, text.strlen() ? ClipboardWatch::kText : ""});
    return PlacedRecord | (text.strlen() ? PlacedText : 0) | (hasData ? PlacedData : 0);
}

Elements TClipboardObjsVarno::Paste() {
    const OpenClipboard clipboard;
    std::string record, packed;
    if (!clipboard.Get(RecordFormat(), record)) return {};
    // Another program may have replaced the record since Copy, so the bytes themselves decide
    // whether the kept copies still apply.
    pastedIsOwn_ = std::hash<std::string_view>()(record) == record_;
    if (pastedIsOwn_ && copies_ && !copies_->empty()) {
        std::vector<TElementoGPS*> kept;
        for (const auto& copy : *copies_) kept.push_back(copy.get());
        // Copied once more, so that the caller owns what it gets and the same elements can be
        // pasted again.
        return CopiesOf(kept);
    }
    if (!pastedIsOwn_ && clipboard.Get(PackedFormat(), packed))
        if (Elements all = Unpack(packed); !all.empty()) return all;
    return TakeApart(ReadPasteElementoGPS(record));
}

bool TClipboardObjsVarno::Paste_Enabled() {
    // Asks the watch without opening the clipboard, so Paste may still come back empty.
    return HasDesktop() && ClipboardWatch::Get().Offers(kRecordFormat);
}

bool TClipboardObjsVarno::Paste_Enabled_Text() { return HasDesktop() && ClipboardWatch::Get().OffersText(); }
