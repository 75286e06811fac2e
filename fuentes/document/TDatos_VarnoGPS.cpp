/*
 * Sets up and takes down the document, and does what concerns all its collections by asking each
 * DocumentCollection for the functions it has and passing over those it lacks. The constructor
 * also fills program-wide hooks through which other code reaches this document. A large part
 * renames elements: Renombra_Elemento changes a mere name, moves the file or writes a new one, and
 * Renaming, left on the undo stack by FinishRenaming, takes that back. The rest answers message
 * boxes and the values of fields.
 */
#include "document/TDatos_VarnoGPS.h"

#include "base/DecimalMark.h"
#include "document/Losses.h"
#include "elements/filetypes/LinksBeside.h"
#include "elements/filetypes/Losses.h"
#include "elements/filetypes/NamesToSave.h"

#include <algorithm>
#include <filesystem>
#include <optional>

#include "base/CarefulQuestion.h"
#include "base/System.h"
#include "base/TRegistra.h"
#include "document/FileNameIndex.h"
#include "document/TLoadedElements.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/ElementFactory.h"
#include "elements/TCoordsManager.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/lifetime/RefElemento.h"
#include "elements/undo/MeasuredUndo.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/DiskPath.h"
#include "files/io/FileStamps.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RelativeLinks.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/gpx/XmlNames.h"
#include "formats/kml/KmlFiles.h"
#include "geocoding/TGeoCode.h"
#include "maps/mapfiles/KmlOverlays.h"
#include "navigation/services/TKelmLogger.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizasBase.h"

class TDatos_VarnoGPS::TElementoGPSvacio : public TElementoGPS {
public:
    TElementoGPSvacio() : TElementoGPS(OBJ_Other, nullptr) {}
};

// The hooks are shared by the whole program, so a second document would take them over from the
// first.
TDatos_VarnoGPS::TDatos_VarnoGPS(TElementoGPS* parent)
    : empty_(std::make_unique<TElementoGPSvacio>()), loaded_(std::make_unique<TLoadedElements>(*this)) {
    ElementFactory = CreaElementoGPS;
    Losses = LossesOf;
    ShownArchive = ArchiveShownBy;
    SaveDialogOf = DialogForSaving;
    OpenElementOf = [this](const TStringNomFitx& file) { return Busca_Elemento_GPS_nom(file); };
    LinksBeside::Relocate = RelocateLinks;
    KmlOverlays = {Lee_KML_GroundOverlay, Post_Process_KMZ};
    TCoordsManager::Direccion = [this](const TPuntoCoord& point, float metres, DString& text) {
        TGeoCode address;
        return Coords_a_Geocode(point, metres, address, REVERSE_WithArea) &&
               address.A_StrTot(text, false, ", ");
    };
    TCoordsManager::Altura_Suelo = [this](const TPuntoCoord& point) {
        return Altura_Suelo(point, true, TBaliza::kNoAltitude);
    };
    loaded_->padre = parent;
    CreateCollections(*this, parent);
    // The tolerance grows with the scale of the interface: 15 pixels at scale 1, 20 at scale 2.
    Config->PickTolerancePixels = float(Config->Windows.UIWindowsScale * 5 + 10);
}

TDatos_VarnoGPS::~TDatos_VarnoGPS() {
    // These three hooks have captured `this` and would otherwise call into a document that is
    // gone. The others hold plain functions and may stay.
    OpenElementOf = nullptr;
    TCoordsManager::Direccion = nullptr;
    TCoordsManager::Altura_Suelo = nullptr;
    garbage.Vacia();
    // Their parents may be gone already, or go before them.
    for (auto& c : collections_)
        if (c.node) c.node->padre = nullptr;
    for (TElementoGPS& e : placeholders) e.padre = nullptr;
    for (TElementoGPS* e :
         {static_cast<TElementoGPS*>(loaded_.get()), marinePois_.get(), navigationPreview_.get()})
        if (e) e->padre = nullptr;
    // After this the collections go one by one from the last to the first, an order that the
    // vector's own destructor doesn't promise.
    ElementSets().Vacia();  // while all collections that show their members stand
    while (!collections_.empty()) collections_.pop_back();
}

TElementoGPS* TDatos_VarnoGPS::Collection(TTipoObjetoGPS node) const {
    for (const auto& c : collections_)
        if (c.node && c.node->Tipo() == node) return c.node.get();
    return nullptr;
}

bool TDatos_VarnoGPS::Anyade_Objeto(TElementoGPS* e, DString& error) {
    if (!e) return false;
    // The first collection that takes this type decides: if it refuses, no other is asked and the
    // element remains the caller's.
    for (auto& c : collections_)
        if (c.add && std::find(c.tipos.begin(), c.tipos.end(), e->Tipo()) != c.tipos.end())
            return c.add(*e, error);
    return false;
}

bool TDatos_VarnoGPS::DatosVacio() const {
    // A collection without `isEmpty` counts as empty, so it can't keep the document from being so.
    return std::all_of(collections_.begin(), collections_.end(),
                       [](const DocumentCollection& c) { return !c.isEmpty || c.isEmpty(); });
}

size_t TDatos_VarnoGPS::Memoria_Usada() const {
    size_t total = sizeof *this + size_t(CacheBMP->Memoria_Usada());
    for (const auto& c : collections_)
        if (c.memoria) total += c.memoria();
    return total;
}

void TDatos_VarnoGPS::Init_Nombres() {
    for (auto& c : collections_) {
        if (!c.node || !c.texto.letter) continue;
        c.node->nombre = c.texto.c_str();
        // The ampersand may stand in front of the first letter, so it has to go before the capital
        // is made: "&tracks", "tracks", "Tracks".
        c.node->nombre.Elimina_Umpersand();
        if (c.capital) c.node->nombre.Primera_Letra_Mayusculas();
    }
    loaded_->nombre = PtrIdiomaDef->Menu[255];  // "Open data"
}

void TDatos_VarnoGPS::ClearManagerFiles() {
    for (auto& c : collections_)
        if (c.forgetFolders) c.forgetFolders();
}

int TDatos_VarnoGPS::MessageBoxGPS(const char* text, const char* title, int flags, int, TCallbackVarno*) {
    // A silent question leaves no trace in the log either.
    if (flags & MB_Silent) return ANSWER_Ok;
    RegistraComun(DString("MessageBox ") << text << "\n", true);
    KelmLogger->LogWarningMessage();
    return ElemsIO.MessageBoxIO(text, title, flags);
}

int TDatos_VarnoGPS::AlertPopup(const char*, const char*, const char*, int) { return 0; }
void TDatos_VarnoGPS::FollowAlert(const char*, const char*, const char*) {}

// Unlike a comparison of paths this asks the file system, so two spellings of one file on a disk
// that ignores case count as the same. If it can't tell, for instance because a file is missing,
// they count as different.
static bool IsSameFile(const TStringNomFitx& a, const TStringNomFitx& b) {
    std::error_code error;
    return a.View() == b.View() || std::filesystem::equivalent(DiskPath(a), DiskPath(b), error);
}

namespace {

// Takes the renaming of a file back. The element may have been closed in the meantime; then only
// the file is moved.
class Renaming : public MeasuredUndo {
public:
    Renaming(TDatos_VarnoGPS& document, TElementoGPS& e, const TStringNomFitx& former)
        : document_(document), element_(&e), former_(former), name_(e.nombre) {}

    size_t Bytes() override { return sizeof *this; }
    // What was only listed has been listed anew since.
    bool Undo() override {
        if (TFicheroZKV_FTP::HasGone(name_, phone_)) return false;
        TElementoGPS* e = element_;
        if (!document_.Verifica_Objeto(e)) e = document_.Busca_Elemento_GPS_nom(name_);  // it is open again
        // This is a renaming like any other, with its questions and an undo step of its own.
        if (e) return document_.Renombra_Elemento(e, former_.nom_fitx_ext());
        // Nobody is asked here, so a file that has since taken the former name is left alone and
        // the undo fails.
        if (TFitxUtils::Verifica_Existencia_Archivo(former_) || !TFitxUtils::Move_File(name_, former_))
            return false;
        document_.ClearManagerFiles();
        return true;
    }

private:
    TDatos_VarnoGPS& document_;
    const RefElemento element_;
    const TStringNomFitx former_, name_;
    const int phone_ = TFicheroZKV_FTP::Session();
};

void DeleteOld(const TStringNomFitx& old, const TStringNomFitx& name) {
    // On a card or phone that knows no capitals both names may be one file: the new one.
    const bool onPhone = TFicheroZKV_FTP::SmellFTPPath_ZKV(old);
    // Where case is ignored, "hut.gpx" still leads to the file after it has become "Hut.gpx", and
    // deleting it would lose the data. On a phone the names themselves are compared.
    if (!(onPhone && name.Strcmpi(old) == 0) && !IsSameFile(name, old)) TFitxUtils::Delete_File(old);
}

void FinishRenaming(TDatos_VarnoGPS& document, TElementoGPS& e, const TStringNomFitx& old,
                    const TStringNomFitx& name) {
    // The name must be set before the step is made, because Renaming takes its `name_` from the
    // element; the former one is therefore handed over separately.
    e.nombre = name;
    if (old.View() == name.View()) return;
    auto step = std::make_unique<Renaming>(document, e, old);
    // True means that the undo stack owns the step now. Otherwise the unique_ptr deletes it.
    if (document.undo.Empila_UndoV(step.get())) static_cast<void>(step.release());
}

}  // namespace

// There are three cases: an element that is no file, a file that was never saved, and a file in a
// folder. On false the element has its former name.
bool TDatos_VarnoGPS::Renombra_Elemento(TElementoGPS* e, const char* name) {
    if (!e || !e->PermisoBorrarArchivo() || e->bits.solo_lectura) return false;
    const TStringNomFitx old = e->nombre;
    TStringNomFitx fresh = old;
    fresh.Set_nom_fitx_ext(name);
    if (e->IsFile()) AddExtension(fresh, old.extension());
    bool ok = true;
    if (!e->IsFile()) {
        if (fresh.View() == old.View()) return true;
        const CompleteEdit complete(undo, *e);
        // Recorded before the name changes, so that the step holds the former one.
        undo.Empila(*e, TUndoEditElementoGPS::MODIFIES, false);
        // A member of a set has a mere name, though it may have had a file before.
        e->nombre = dynamic_cast<TBalizasBase*>(e) ? NameFromFile(DString(name)) : fresh;
        e->TeModifique();
    } else if (!old.Obten_Carpeta().strlen()) {  // it has never been saved, and is when the user says where
        // With no file on disk to move or replace, it is enough that the name is unused among the
        // loaded elements.
        FinishRenaming(*this, *e, old, UnusedName(*loaded_, fresh, e));
        e->TeModifique();
    } else {
        // A change of case alone may find the element's own file under the new name, which is no
        // reason to ask.
        if (TFitxUtils::Verifica_Existencia_Archivo(fresh) && !IsSameFile(fresh, old)) {
            DString question = PtrIdiomaDef->DudazUZI[14];  // "%s exists already. Replace it?"
            question.Sustituye("%s", fresh);
            if (ElemsIO.MessageBoxIO(question, PtrIdiomaDef->ProgramName(), MB_CarefulQuestion) != ANSWER_Yes)
                return false;
        }
        // What isn't saved stays so. What can't be written back whole keeps its file, and so does what others
        // may have written into.
        const bool converts = !fresh.es_extension(old.extension());
        auto* const lineOrList = dynamic_cast<TBalizasBase*>(e);
        const bool holdsItsName = lineOrList && IsNamedAsFile(*lineOrList);
        // True if the file should be moved as it is and not written anew. Writing would save
        // pending changes that the user hasn't saved, or overwrite what was changed elsewhere. A
        // list whose name isn't that of its file gains nothing from being written again.
        const bool keepsFile =
            TFitxUtils::Verifica_Existencia_Archivo(old) &&
            (e->Modificado() || (lineOrList && (!holdsItsName || FileStamps::ChangedElsewhere(old))));
        std::optional<NameOfNewFile> renamed;
        // Needed for lists only, but it has to outlive this `if` until the file is moved or
        // written; hence the optional.
        if (lineOrList) renamed.emplace(*lineOrList, fresh);
        // A new extension always means writing, as moving "a.gpx" to "a.kml" wouldn't change its
        // content. Otherwise the file is also moved if writing it in its own format would lose
        // something, or if the element shows pictures from its archive.
        if (!converts && (keepsFile || LostInFile(*e, old).strlen() > 0 || ArchiveShownBy(*e).strlen() > 0)) {
            // Noted under the old name before the move and recalled under the new one after it, so
            // that what was known about the file isn't lost with its name.
            const DString stamp = FileStamps::Note(old);
            const ReplacedElement replaced(fresh, *e);
            ok = TFitxUtils::Move_File(old, fresh);
            if (ok) FileStamps::Recall(fresh, stamp), replaced.FileWasReplaced();
        } else {
            // Declining the losses skips the saving and counts as a failure, so the former name
            // comes back below.
            ok = AskAboutLosses(*e, fresh) == ANSWER_Yes && ElemsIO.Guarda_Elemento_Directo(fresh, *e);
        }
        if (!ok)
            e->nombre = old;
        else if (!converts)  // another format may hold less than the old file, which stays
            DeleteOld(old, fresh), FinishRenaming(*this, *e, old, fresh);
    }
    ClearManagerFiles();
    return ok;
}

// True means that the field is answered for, even if there is no value and `val` is left as it
// was. The document's own fields come first, then the collections, then what the place under the
// mouse can tell.
bool TDatos_VarnoGPS::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) {
    const auto give = [&](double value, const DString& text) {
        val.valor = value;
        val.texto = WithDecimalMark(text);
        return true;
    };
    switch (int(field)) {
        case CAMPO_Alarm:
        case CAMPO_Event:
        case CAMPO_ProgramAllocMemory:
            return true;
        case CAMPO_ProgramIconMemory:
            // The shift turns bytes into KB: 5242880 gives "5120 KB".
            val.texto = DString() << (CacheBMP->Memoria_Usada() >> 10) << " KB";
            return true;
        case CAMPO_ScalePercent:
            // The value stays a fraction while the text is a percentage: 0.5 and "50%".
            return give(GetEscalaPorcent(), DString() << GetEscalaPorcent() * 100 << "%");
        case CAMPO_ScaleMetresPerPixel:
            return give(GetEscalaMPix(), DString() << GetEscalaMPix());
        case CAMPO_Battery: {  // battery; negative on mains
            bool external = false;
            int charge = -1, state = 0;
            if (!TBaterias::GetStatus(external, charge, state) || charge < 0) return give(0, "--");
            // On mains 80% gives -80 and "AC 80%". An empty battery on mains gives -1, since a
            // negative zero couldn't be told from one that isn't charging.
            return give(external ? -std::max(charge, 1) : charge, DString(external ? "AC " : "")
                                                                      << charge << "%");
        }
        case CAMPO_RoadCategory:
            RefreshNetCategory();
            if (roadCategory < 0) return give(-1, "--");
            val.valor = roadCategory;
            return true;
    }
    // Asked before the fallback below, so a collection that knows the live altitude takes
    // precedence over the ground under the mouse.
    for (const auto& c : collections_)
        if (c.campo && c.campo(field, val, p)) return true;
    if (field == CAMPO_GroundAltitudeUnderCursor || field == CAMPO_LiveAltitude) {
        // kUnknown lies well below kLowest, so a missing height fails the same comparison as an
        // impossible one.
        constexpr float kUnknown = -20000, kLowest = -1000;
        if (const float height = raton.Rellenado() ? Altura_Suelo(raton, false, kUnknown) : kUnknown;
            height > kLowest) {
            val.valor = height;
            // No element is at hand here, so the empty one formats the text.
            empty_->Prepara_String_Campo(field, val, p);
        }
        return true;
    }
    if (field != CAMPO_MouseCoordinates && field != CAMPO_Coordinates) return false;
    // Without a place under the mouse the text stays as it came, yet the field is answered.
    if (raton.Rellenado()) raton.Coord_a_String(val.texto);
    return true;
}
