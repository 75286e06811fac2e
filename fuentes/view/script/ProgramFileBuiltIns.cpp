// The built-ins of "VarnoGPS" for commands, new objects and files.
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/script/BuiltIns.h"
#include "waypoints/TBalizas.h"

namespace {

// ---- Commands

void Exec(Call call) {
    // The table accepts any number of arguments here, so an empty call has to be refused before
    // argument 0 is read.
    Verifica(call.Numero(), "Need parameters in Exec command.");
    const int id = call.GetAsInteger(0);
    call.Return(call.script.EjecutaComandaPpal(id, call.OptionalString(1)));
}

void OpenFile(Call call, int command, ETipoArchivo type) {
    // Without arguments the command runs with empty options, and the checks on the file below are
    // skipped.
    if (!call.Numero()) return call.Return(call.script.EjecutaComandaPpal(command, ""));
    const TStringNomFitx file = call.GetAsFile(0);
    // Only Open tests for the file here; OpenWPT passes the name on to Abre_Archivo untested.
    if (command == CMD_OpenFile && !TFitxUtils::Verifica_Existencia_Archivo(file))
        call.Fail(DString("File not found! ") << file);
    const DString options = DString("/mayrun ") << call.OptionalString(1);
    call.script.monitor->Process = WithName(PtrIdiomaDef->DudazUZI[82], file);  // "Opening %s"
    call.Return(call.script.AsCommand(command, [&] {
        TVisor_VarnoGPS& view = call.script.view;
        // Must be asked before opening, because afterwards the file would be found in either case.
        // Only files that were not open before are noted in script.opened, so one that was already
        // there is not counted as the script's.
        const bool wasOpen = view.Datos().Busca_Elemento_GPS_nom(file);
        TElementoGPS* const opened = view.Abre_Archivo(file, nullptr, options, OPEN_KeepView, type);
        if (opened && !wasOpen) call.script.opened.insert(NumberOfElement(opened));
        return opened;
    }));
}

// The command takes a single text, so both arguments are joined into one by JoinedFields.
void Import(Call call, int command) {
    call.Return(
        call.script.EjecutaComandaPpal(command, JoinedFields({call.GetAsString(0), call.GetAsString(1)})));
}

void StartBroadcast(Call call) {
    // A cast of the pointer gives null for an object of another kind, which the next line turns
    // into a script error. A cast of the reference would throw bad_cast instead.
    const auto* channel = dynamic_cast<TBroadCastChannel*>(&call.GetAsObject(0));
    Verifica(channel, "Internal VarnoScript Error");
    call.script.EjecutaComandaPpal(CMD_LiveChannelWithSponsor, DString(channel->Id) << "," << channel->Web);
}

// ---- Objects

void AddNewFile(Call call, TTipoObjetoGPS kind) {
    // Creating, naming, adding and returning the element all happen in one piece on the main
    // thread.
    call.script.OnMainThread([&] {
        // Owned here until the document has accepted it. If Anyade_Objeto fails, leaving through
        // Fail frees the element.
        std::unique_ptr<TElementoGPS> file(TDatos_VarnoGPS::CreaElementoGPS(kind, nullptr));
        if (auto* track = dynamic_cast<TVolGPS*>(file.get()))
            track->SetNewNameEditing();
        else
            file->Set_Default_New_Name();
        file->bits.visible = file->bits.nuevo = true;
        if (DString error; !call.script.view.Datos().Anyade_Objeto(file.get(), error)) call.Fail(error);
        // The document now holds the element, so ownership is given up without deleting it.
        // Releasing before the check would leak a refused element.
        TElementoGPS& added = *file.release();
        added.TeModifique();
        call.script.view.Modificado_Objetos(false, nullptr);
        call.Return(call.script.Handle(added));
    });
}

// Of these types only TWaypoints becomes an element of the document, by the same path as
// CreateWpts. The others are free objects held by their handles. A new TCoord starts without an
// altitude, and a TRectProj with four zeros. An unknown name ends in ThrowNaming.
void VarnoGPS_new(Call call) {
    const DString type = call.GetAsString(0);
    if (type == "TWaypoints") return AddNewFile(call, OBJ_WaypointFile);
    if (type == "TBroadcast") return call.Return(OwnHandle(std::make_shared<TBroadCastChannel>()));
    if (type == "TCoord") {
        TPuntoCoord place;
        place.alt = TBaliza::kNoAltitude;
        return call.Return(NewCoordinate(place));
    }
    if (type == "TArray") return call.Return(OwnHandle(std::make_shared<TVecVarno>()));
    if (type == "TRectProj") return call.Return(NewRectangle({0, 0, 0, 0}));
    ThrowNaming(kUnknownType, type.View());
}

void Selected(Call call) {
    // With nothing selected no result is set, and that is not treated as an error.
    if (TElementoGPS* element = call.script.view.GetObjetoSeleccionado())
        call.Return(call.script.Handle(*element));
}

void DirScan(Call call) {
    const auto names = std::make_shared<TVecVarno>();
    // Let go before the walk through the folder, which can be slow and needs only the file system
    // and the new array.
    call.script.Release();
    // Siguiente moves to the next entry before the body runs, so a folder without entries gives an
    // empty array.
    for (TIteradorFitx entry(call.GetAsFile(0)); entry.Siguiente();)
        names->Add(TVarVarno::Text).text = entry.View();
    call.Return(OwnHandle(names));
}

void Split(Call call) {
    const DString text = call.GetAsString(0), separators = call.GetAsString(1);
    VectorS<DString> pieces;
    text.Separa_En_Palabras(separators, pieces, -1, true);
    const auto array = std::make_shared<TVecVarno>();
    for (const DString& piece : pieces) array->Add(TVarVarno::Text).text = piece.View();
    call.Return(OwnHandle(array));
}

// ---- Files

TStringNomFitx ExistingFile(Call call) {
    // Shared by the checksum functions, so that a missing file is reported as such and not as a
    // checksum error.
    const TStringNomFitx file = call.GetAsFile(0);
    // "File not found: %s"
    if (!TFitxUtils::Verifica_Existencia_Archivo(file)) call.Fail(WithName(PtrIdiomaDef->DudazUZI[50], file));
    return file;
}

// Checking and appending differ only in the action and the message. The sum stays in this
// function: the script learns of a failure through the error and gets no number back.
void Crc(Call call, FileCheckAction action, const char* failure) {
    const TStringNomFitx file = ExistingFile(call);
    unsigned sum = 0;
    call.Slowly(
        [&](DString& error) { return error = failure, file.FileCrc32(sum, action, call.script.monitor); });
}

void Md5(Call call, FileCheckAction action, const char* failure) {
    // The key is the second argument, read before the file is looked for. As with Crc, the sum is
    // not returned to the script.
    const DString key = call.GetAsString(1);
    const TStringNomFitx file = ExistingFile(call);
    DString sum;
    call.Slowly([&](DString& error) { return error = failure, file.FileMd5(sum, key, action); });
}

void Copy(Call call) {
    const TStringNomFitx from = call.GetAsFile(0), to = call.GetAsFile(1);
    // Here the copy writes its own error text, so none is set beforehand as in Crc. XCopy works
    // the same way.
    call.Slowly([&](DString& error) { return TFitxUtils::Copy(from, to, error, true, call.script.monitor); });
}

void XCopy(Call call) {
    const TStringNomFitx from = call.GetAsFile(0), to = call.GetAsFile(1);
    call.Slowly(
        [&](DString& error) { return TFitxUtils::XCopy(from, to, error, false, call.script.monitor); });
}

void Delete(Call call) {
    const TStringNomFitx file = call.GetAsFile(0);
    // A file that is not there counts as deleted, so a script can call Delete twice. Only a file
    // that exists and can't be removed is an error.
    if (TFitxUtils::Verifica_Existencia_Archivo(file) && !TFitxUtils::Delete_File(file))
        call.Fail(DString("Can't delete file ") << file);
}

void NewTempFileName(Call call) {
    TStringNomFitx file = GestorArchivosTemporales.Nuevo(call.GetAsString(0).c_str());
    // The script receives the name in this encoded form, not as the manager first gave it.
    file.Codifica_file_url();
    call.Return(file);
}

// ---- Texts

void Idioma(Call call) {
    // The replacement works on identifiers in braces, so they are added here: "abc" is looked up
    // as "{abc}". Echo expects them in its text already.
    DString text = DString("{") << call.GetAsString(0) << "}";
    TIdiomaDef::Sustituye_Id_Idioma(text);
    call.Return(text);
}

void PropertyName(Call call) {
    DString name;
    call.script.Hold();
    Nombre_Campo(TEnumCampo(call.GetAsInteger(0)), name);
    call.Return(name);
}

constexpr int kAny = BuiltIn::kAny, kProductType = 1;
// Small lambdas let several names share one function: Open and OpenWPT differ in command and file
// type, CheckCRC32 and AppendCRC32 in action and message. Rows with kAny leave the number of
// arguments to the function, so Exec and OpenFile look at it themselves. CreateCodepageConverter
// fails on every call, whatever it is given.
constexpr BuiltIn kRows[] = {
    {"Exec", kAny, Exec},
    {"Open", kAny, [](Call call) { OpenFile(call, CMD_OpenFile, TA_None); }},
    {"OpenWPT", kAny, [](Call call) { OpenFile(call, CMD_OpenWaypoints, TA_Balizas); }},
    {"CloseAll", 0, [](Call call) { call.script.EjecutaComandaPpal(CMD_CloseAll, ""); }},
    {"ImportWptsTxt", 2, [](Call call) { Import(call, CMD_ImportWaypointsFromText); }},
    {"ImportTrackTxt", 2, [](Call call) { Import(call, CMD_ImportTracks); }},
    {"new", 1, VarnoGPS_new},
    {"StartBroadcast", 1, StartBroadcast},
    {"Selected", 0, Selected, BuiltIn::Main},
    {"CreateWpts", 0, [](Call call) { AddNewFile(call, OBJ_WaypointFile); }},
    {"CreateTrack", 0, [](Call call) { AddNewFile(call, OBJ_Track); }},
    {"CheckCRC32", 1, [](Call call) { Crc(call, FCA_Check, "CRC Error"); }},
    {"AppendCRC32", 1, [](Call call) { Crc(call, FCA_Add, "CRC Writing error"); }},
    {"CheckMd5", 2, [](Call call) { Md5(call, FCA_Check, "Check Md5 Error"); }},
    {"AppendMd5", 2, [](Call call) { Md5(call, FCA_Add, "Md5 Writing error"); }},
    {"Copy", 2, Copy},
    {"XCopy", 2, XCopy},
    {"Delete", 1, Delete},
    {"DirScan", 1, DirScan},
    {"Split", 2, Split},
    {"NewTempFileName", 1, NewTempFileName},
    {"Idioma", 1, Idioma},
    {"PropertyName", 1, PropertyName},
    {"ProductTypeID", 0, [](Call call) { call.Return(kProductType); }},
    {"Convert", 2, [](Call call) { call.GetAsString(0), call.GetAsString(1); }},
    {"Quit", kAny, WithoutEffect},
    {"CreateCodepageConverter", kAny, [](Call call) { call.Fail("Error in CreateCodepageFile"); }},
};

}  // namespace

// The table is constexpr at namespace scope and lasts for the whole run, so the result may refer
// to its rows.
BuiltIns ProgramFileBuiltIns() { return kRows; }
