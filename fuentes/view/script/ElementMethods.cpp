// The methods of every object, and those of waypoints, tracks, lines and elevation models.
#include "base/DecimalMark.h"
#include "base/TRegistra.h"
#include "commands/Commands.h"
#include "dem3d/grid/GridContours.h"
#include "dem3d/grid/Tdem.h"
#include "dem3d/relief/TRelieve.h"
#include "dialogs/FormFields.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/LinksBeside.h"
#include "elements/filetypes/Losses.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/FreeNames.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileReading.h"
#include "formats/RelativeLinks.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/script/BuiltIns.h"
#include "view/tools/Insertion.h"
#include "view/tools/Removals.h"
#include "waypoints/TBalizas.h"

// It holds more than could be read, which other means may rescue. Who saves it by hand is asked for a name.
static void KeepDamagedFile(Call call, const TElementoGPS& element, const TStringNomFitx& file) {
    // The check concerns elements of these kinds that have bits.nuevo set and are about to be
    // written over their own file. Under another name the damaged file survives anyway.
    const bool isReadWhole = dynamic_cast<const TBalizasBase*>(&element) || element.Tipo() == OBJ_ElementSet;
    if (!isReadWhole || !element.bits.nuevo || !(file == element.nombre) ||
        !TFitxUtils::Verifica_Existencia_Archivo(file))
        return;
    call.Slowly([&](DString& error) {
        const TElemsIO::Unattended askNothing;
        VectorP<TElementoGPS> read;
        // The file is read once more just to learn whether something gets lost; the elements in
        // read are dropped. Success with an error text means a partial reading, and counts as a
        // loss.
        if (ReadFile(TipoExtension(file), file, nullptr, read, error, call.script.monitor) && !error.strlen())
            return true;
        // "parts of the file that this program doesn't read", "Please choose another name."
        error = LossText(file, PtrIdiomaDef->DudazUZI[20223]) << " " << PtrIdiomaDef->DudazUZI[20211];
        // Answering false makes Slowly throw the text, so SaveAs ends before it writes anything.
        return false;
    });
    call.script.Hold();
}

// What somebody else has changed since it was opened stays, as when the program saves by itself.
static TStringNomFitx GiveWayToOthers(Call call, const TElementoGPS& element, const TStringNomFitx& file) {
    // The wanted name is kept for photos, for another file than the element's own, and if nobody
    // else changed the file. Otherwise the caller gets a free name beside it and must write there.
    if (element.Tipo() == OBJ_Photo || !(file == element.nombre) || !FileStamps::ChangedElsewhere(file))
        return file;
    const TStringNomFitx beside = FreeNameBeside(file, PtrIdiomaDef->DudazUZI[20204]);  // "new"
    // "%s has been changed by somebody else. What..."
    const DString text = DString().Dsprintf(PtrIdiomaDef->DudazUZI[20811], file.nom_fitx_ext().c_str(),
                                            beside.nom_fitx_ext().c_str());
    call.script.OnMainThread([&] { ShowNote(text); });
    return beside;
}

void SaveAs(Call call, TElementoGPS& element, const TStringNomFitx& wanted, const DString& options) {
    // The order matters: the check for damage may throw and must come before any change, and the
    // final name has to be known before losses, replacement and links are worked out for it.
    KeepDamagedFile(call, element, wanted);
    const TStringNomFitx file = GiveWayToOthers(call, element, wanted);
    // Losses due to the format are noted in the log and don't stop the saving.
    if (const DString lost = LostInFile(element, file, options); lost.strlen())
        RegistraComun(LossText(file, lost));
    // Both are set up while the old file is still in place. FileWasReplaced is called at the end,
    // so a failed saving doesn't reach it.
    const ReplacedElement replaced(file, element);
    const LinksBeside links(element, file);
    try {
        call.Slowly([&](DString& error) {
            const bool saved = element.GravateComo(file, error, call.script.monitor, options);
            // "The file %s can't be written."
            if (!saved && !error.strlen()) error = forms::Filled(PtrIdiomaDef->DudazUZI[51], file);
            // Of many files, which one it was.
            if (const DString source = element.nombre.nom_fitx_ext();
                !saved && source.strlen() && error.strstr(element.nombre.nom_fitx_sinext()) < 0)
                error = DString(source) << ": " << error;
            return saved;
        });
    } catch (...) {
        // Slowly has given up the hold, and the destructors of links and replaced run once the
        // exception leaves this function, so it is taken again before that.
        call.script.Hold();  // the links go back
        throw;
    }
    // Without this the next saving would take the file just written for somebody else's change,
    // and GiveWayToOthers would pick another name.
    FileStamps::Remember(file);
    call.script.Hold();
    replaced.FileWasReplaced();
}

namespace {

// ---- Every object

void Exec(Call call) {
    // The first argument is the number of the command, the second its parameter; this object is
    // the target.
    const int id = call.GetAsInteger(0);
    call.Return(call.script.EjecutaComandaPpal(id, call.GetAsString(1), call.self.get()));
}

void SaveUnderName(Call call) {
    // The table says kAny because the options may be left out, so the count is checked here.
    call.VerificaNumero(1, 2);
    const TStringNomFitx file = call.GetAsFile(0);
    if (!file.es_extension("CSV")) return SaveAs(call, call.Self(), file, call.OptionalString(1));
    bool saved = false;
    // A CSV doesn't pass through SaveAs: it is exported on the main thread, without the checks for
    // damage or for changes by others.
    call.script.OnMainThread([&] { saved = ElemsIO.ExportCsv(file, call.Self(), false); });
    // "The file %s can't be written."
    if (!saved) call.Fail(forms::Filled(PtrIdiomaDef->DudazUZI[51], file));
}

void Load(Call call) {
    if (DString error; !call.Self().Lee(call.GetAsFile(0), error, nullptr)) call.Fail(error);
    call.script.view.Modificado_Objetos(false, nullptr);
}

void Untouch(Call call) {
    call.script.Update();
    call.Self().TeGuarde();
}

void Sort(Call call) {
    // For objects that aren't arrays the call does nothing and raises no error.
    if (auto* array = dynamic_cast<TVecVarno*>(&call.Self())) array->Sort();
}

// Elem checks its index against this count and then picks by the same kinds. Whoever adds a kind
// to one must add it to the other, or an index could pass the check and miss the list.
int CountOf(Call call) {
    TElementoGPS& element = call.Self();
    if (element.Tipo() == OBJ_Track) return static_cast<TVolGPS&>(element).puntos.Numero();
    if (const auto* line = dynamic_cast<TPolilineaCoords*>(&element)) return line->puntos.Numero();
    if (const auto* array = dynamic_cast<TVecVarno*>(&element)) return int(array->items.size());
    if (dynamic_cast<TBalizasBase*>(&element)) return element.Numero();
    return int(call.script.Children(element).size());
}

void Elem(Call call) {
    const int i = call.GetAsInteger(0);
    // With a count of 3 the indexes 0 to 2 pass. The branches below don't check again.
    Verifica(i >= 0 && i < CountOf(call), kOutOfRange);
    TElementoGPS& element = call.Self();
    // A point is handed out by its track and its index, not as an element of its own.
    if (element.Tipo() == OBJ_Track) return call.Return(call.script.PointHandle(*call.self, i));
    if (const auto* line = dynamic_cast<TPolilineaCoords*>(&element))
        return SetAsCoordPtr(call.result, line->puntos[i]);
    if (const auto* array = dynamic_cast<TVecVarno*>(&element)) return call.Return(array->items[size_t(i)]);
    TElementoGPS* child =
        dynamic_cast<TBalizasBase*>(&element) ? element.ElemN(i) : call.script.Children(element)[size_t(i)];
    call.Return(call.script.Handle(*child, call.self.get()));
}

// What gets inserted is a copy, so the script's original stays where it is and later changes to it
// don't reach the new child.
void Add(Call call) {
    TElementoGPS& original = call.GetAsObject(0);
    std::unique_ptr<TElementoGPS> copy(TDatos_VarnoGPS::CreaElementoGPS(original.Tipo(), &original));
    TElementoGPS::TParamsClonate cloning{original.Tipo(), copy.get(), true};
    // copy is tested before Clonate, as the creation may have given null.
    Verifica(copy && original.Clonate(cloning), "Error copying object");
    // The copy must not point to the original's parent; it gets its place from the insertion.
    copy->padre = nullptr;
    if (!original.IsFile() || call.Self().GetPersistentElem()) FreeLinks(*copy, original);
    TParamsInsertaHijo place;
    // Tells who owns the copy afterwards. If the target takes it over, the pointer is released,
    // but not before the insertion has succeeded; in the other cases, and when Fail throws, the
    // copy is deleted here.
    const bool taken = TakesOver(call.Self(), *copy);
    if (DString error; !call.Self().Inserta_Hijo(*copy, place, error)) call.Fail(error);
    if (taken) static_cast<void>(copy.release());
    call.script.Changed(call.Self());
}

TValCampo FieldOf(Call call, TEnumCampo field, bool international, bool withUnit) {
    TValCampo value;
    const FiguresForPrograms plain(!withUnit);  // with its unit it goes to a page
    // A field that the object can't answer is an error for the script, not an empty text.
    Verifica(call.Self().Retorna_Val_Campo_Global1(field, value, international, withUnit),
             "Error in GetPropertyStr");
    return value;
}

void GetPropertyStr(Call call) {
    const auto field = TEnumCampo(call.GetAsInteger(0));
    // Any number but 0 switches these on.
    const bool international = call.GetAsInteger(1), withUnit = call.GetAsInteger(2);
    call.script.Update();
    call.Return(FieldOf(call, field, international, withUnit).texto);
}

void Close(Call call) {
    // The handle owns an object that the script made and that isn't in the document. Letting go of
    // it is enough, with no view or undo involved.
    if (call.self->own) {
        call.self->own = nullptr;  // and its number is no element's
        return;
    }
    TVisor_VarnoGPS& view = call.script.view;
    TUndoEditElementoGPS& undo = view.Datos().undo;
    TElementoGPS& element = call.Self();
    // An element with changes by the user stays open, and the script goes on without an error.
    if (call.script.HasChangesOfUser(element)) return;
    // Before the script it wasn't open, so undo has nothing to bring back.
    std::optional<TUndoEditElementoGPS::Unnoticed> unnoticed;
    // This holds for what the script itself opened and nobody modified. Other elements are closed
    // as an action that can be undone.
    if (call.script.opened.contains(NumberOfElement(&element)) && !element.Modificado()) {
        undo.Forget(element);
        // Lives until the end of the function, so it covers the removal and Finish below.
        unnoticed.emplace(undo);
    }
    Verifica(view.Elimina_Objeto(element, undo.InOneAction()), "Closing Object");
    view.Tool<Removals>().Finish();
}

// RunFirstOf compares the number of arguments with the second column before it calls. Rows marked
// Main run on the main thread, the others on the script's own.
constexpr BuiltIn kCommon[] = {
    {"Exec", 2, Exec},
    {"Save", 0, [](Call call) { SaveAs(call, call.Self(), TStringNomFitx(call.Self().nombre), ""); }},
    {"SaveAs", BuiltIn::kAny, SaveUnderName},
    {"Untouch", 0, Untouch},
    {"Load", 1, Load, BuiltIn::Main},
    {"Sort", 0, Sort},
    {"Count", 0, [](Call call) { call.Return(CountOf(call)); }},
    {"Elem", 1, Elem},
    {"Add", 1, Add, BuiltIn::Main},
    {"GetPropertyStr", 3, GetPropertyStr},
    {"Close", 0, Close, BuiltIn::Main},
};

// ---- Waypoints and tracks

void SetCoord_UTM(Call call) {
    const DString zone = call.GetAsString(0);
    const double east = call.GetAsDouble(1), north = call.GetAsDouble(2);
    TPuntoCoord place;
    // The sum is finite just when both numbers are usable, so one test does for the two. Otherwise
    // place stays unset and the next line reports the error.
    if (std::isfinite(east + north)) place.Set_UTM(zone, east, north);
    if (!place.Rellenado()) call.Fail("");
    // The position found above serves here to tell the hemisphere. Zone "30T" with a northern
    // latitude gives "0,UTM,30,N"; the same figures are then computed anew on the script's datum,
    // and the result is converted from it.
    if (TProyeccion utm; call.script.datum >= 0) {  // on that datum's ellipsoid
        DString error;
        if (!utm.Lee_IMP(DString("0,UTM,") << zone.atoi() << (place.Lat() < 0 ? ",S" : ",N"), error) ||
            !utm.Proyeccion_a_Coords(vector2D(east, north), place, call.script.datum))
            call.Fail(error);
        place.Convierte_Datum(call.script.datum, -1);
    }
    TBaliza& waypoint = call.Self<TBaliza>();
    // Latitude and longitude are set one by one, so the rest of Coord, such as the altitude,
    // stays.
    waypoint.Coord.lat = place.lat, waypoint.Coord.lon = place.lon;
    call.script.Changed(waypoint);
}

void CreateWpt(Call call) {
    TBalizas& file = call.Self<TBalizas>();
    // The file takes the new waypoint over; nothing here deletes it.
    TBaliza& waypoint = *new TBaliza;
    file.Anyade(waypoint, -1, true);
    call.script.Changed(waypoint);
    call.Return(call.script.Handle(waypoint, call.self.get()));
}

void CreateNewTrackPoint(Call call) {
    TVolGPS& track = call.Self<TVolGPS>();
    // The altitude is marked as missing, so that the new point doesn't seem to have a measured
    // height.
    track.puntos.Anyade().Coord.alt = TPuntVol::kNoAltitude;
    call.script.Changed(track);
    // The new point is the last one: in a track that had 10 points its index is 10.
    call.Return(call.script.PointHandle(*call.self, track.puntos.Numero() - 1));
}

void Recalculate(Call call) {
    call.Self<TVolGPS>().Recalculate();
    call.script.view.Modificado_Objetos(false, nullptr);
}

constexpr BuiltIn kWaypoint[] = {{"SetCoord_UTM", 3, SetCoord_UTM}};
constexpr BuiltIn kWaypoints[] = {{"CreateWpt", 0, CreateWpt}};
constexpr BuiltIn kTrack[] = {{"CreateNewTrackPoint", 0, CreateNewTrackPoint},
                              {"Recalculate", 0, Recalculate, BuiltIn::Main}};

// ---- Lines

void SetLayer(Call call) {
    const int layer = call.GetAsInteger(0);
    auto& line = call.Self<TPolilineaCoords>();
    // A line in a set changes its layer through the set; for a loose one it is enough to change
    // the number.
    if (TCjtoPolilineasCoords* set = line.OwnerSet())
        set->MoveToLayer(line, layer);
    else
        line.capa_id = layer;
    call.script.Changed(line);
}

constexpr BuiltIn kLine[] = {
    {"LayerId", 0, [](Call call) { call.Return(call.Self<TPolilineaCoords>().capa_id); }},
    {"SetLayer", 1, SetLayer},
    {"LayerName", 0, [](Call call) { call.Return(FieldOf(call, CAMPO_LineLayer, true, true).texto); }},
    {"GetBorderColor", 0,
     [](Call call) { call.Return(std::trunc(FieldOf(call, CAMPO_LineColour, true, true).valor)); }},
};

// ---- Elevation models

void ExportCotours(Call call) {
    auto* const map = dynamic_cast<TMapa*>(&call.GetAsObject(0));
    const int interval = call.GetAsInteger(1);
    // Something that isn't a map, a map of another kind and a map without editable vectors all end
    // in the same error.
    TMapaVectorial* const lines = map && map->Tipo() == OBJ_Map ? map->GetMapaVectorialEd() : nullptr;
    Verifica(lines, "First Parameter should be a vector map");
    Tdem* const grid = call.Self<TRelieve>().grid.get();
    call.Slowly([&](DString& error) {
        // Without a grid the operation answers false with no text, and Fail then names the
        // built-in.
        return grid && Crea_Curvas_Nivel_Vectorial(*grid, *lines, interval, error, *call.script.monitor);
    });
    // The object is looked up again instead of using map, since the window went on during Slowly.
    VectorsChanged(call, static_cast<TMapa&>(call.GetAsObject(0)));
}

void CreateSubDem(Call call) {
    TRectCoordi area;
    area.Importa_RectCoord(call.DegreesWgs84(0));
    const TRelieve& whole = call.Self<TRelieve>();
    auto part = std::make_unique<TRelieve>();
    auto grid = std::make_unique<Tdem>();
    call.Slowly([&](DString& error) {
        // The text for a failure that brings none of its own; it is not used when the export
        // succeeds.
        error = "Error in CreateSubDem";
        return whole.Exporta_subDEM(area, *grid, -1, call.script.monitor, error);
    });
    // Reached just after a successful export. If Slowly throws, part and grid are deleted on the
    // way out.
    part->grid = std::move(grid);
    // The new model belongs to the script and isn't in the document; Add can put a copy of it
    // there, and Close drops it.
    call.Return(call.script.Adopt(std::move(part)));
}

constexpr BuiltIn kElevations[] = {
    {"ExportCotours", 2, ExportCotours},
    {"CreateSubDem", 4, CreateSubDem},
    {"FixDemHoles", 0,
     [](Call call) { call.script.EjecutaComandaPpal(CMD_FillElevationHoles, "quiet", call.self.get()); }},
    {"ImportBatimetric", 1, WithoutEffect},
};

}  // namespace

BuiltIns CommonMethods() { return kCommon; }

// The tables are constants of this file, so the spans stay valid. A kind that isn't listed gets an
// empty one, and an unknown name then ends in the error of RunFirstOf.
BuiltIns MethodsOfKind(TTipoObjetoGPS kind) {
    switch (kind) {
        case OBJ_Track:
            return kTrack;
        case OBJ_Waypoint:
            return kWaypoint;
        case OBJ_WaypointFile:
            return kWaypoints;
        case OBJ_ElevationModel:
            return kElevations;
        case OBJ_Polyline:
            return kLine;
        default:
            return {};
    }
}
