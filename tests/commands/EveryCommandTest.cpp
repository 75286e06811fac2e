// Every command is run with nothing and with each kind of element selected, by a user who cancels all he can.
#include <glib.h>
#include <wx/dialog.h>
#include <wx/modalhook.h>

#include "dem3d/Terrains.h"
#include "dem3d/relief/TRelieves.h"
#include "dialogs/TForm_Pregunta_Radios.h"
#include "dialogs/tracks/TForm_Offset_Track.h"
#include "dialogs/tracks/TForm_Tiempos_Tracks.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "polylines/set/TLabelCoord.h"
#include "support/WithWindows.h"
#include "tracks/sections/TListaTramosVol.h"
#include "vcl/forms/Forms.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/WithSheet.h"
#include "view/clipboard/TClipboardObjsVarno.h"
#include "view/tools/FieldEdits.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"

namespace {

// COMMAND is defined to keep only its first argument, so including the table turns it into a list
// of constants. A command that is added to commands.def is thereby run by the tests below without
// a change here.
constexpr TComandasVarnoGPS kAllCommands[] = {
#define COMMAND(constant, ...) constant,
#include "commands/commands.def"
#undef COMMAND
};

// They wait for a receiver; the tests of devices and of the moving map run them against stand-ins.
bool NeedsReceiver(TComandasVarnoGPS id) {
    // A whole range of constants is taken, so this depends on their numeric order: a command that
    // is put between these two in the table is left out as well.
    return (id >= CMD_ReceiveTracksFromGps && id <= CMD_FindGps) || id == CMD_SendTrackToGps ||
           id == CMD_SendRouteToGps || id == CMD_SendWaypointToGps;
}

// The test parameter names a kind of element, and Make builds a document around it. As a
// wxModalDialogHook the fixture also sees each modal dialog before it opens, so no test stops to
// wait for a user.
class EveryCommand : public WithSheet,
                     public testing::WithParamInterface<std::string>,
                     private wxModalDialogHook {
protected:
    void SetUp() override {
        WithSheet::SetUp();
        // With a cache folder, or printed pages would go into the working folder.
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, appdata.c_str(), docs.c_str(), appdata.c_str(),
                                   (raiz / "tmp").c_str());
        Register();
        // The toolkit's box for files misses its list when it is closed before it has read its folder.
        g_test_log_set_fatal_handler([](const char*, GLogLevelFlags, const char* message,
                                        void*) -> gboolean { return !strstr(message, "GTK_IS_TREE_"); },
                                     nullptr);
        // This is the cautious default. The tests that need commands to do their work set
        // ANSWER_Yes themselves.
        answer = ANSWER_Cancel;
        Config->Vistas.Volumen_Mute = true;
        // Make opens sheet.imp for the kinds that need a map, so the sheet has to exist before a
        // test body starts.
        SavedSheet();
    }
    void TearDown() override {
        // The hook is taken out first, so that it no longer answers dialogs while the base class
        // clears up.
        Unregister();
        WithSheet::TearDown();
    }
    // wxWidgets calls this before it shows a modal dialog. With wxID_NONE the dialog goes on as
    // usual; with another value it isn't shown at all, and ShowModal returns that value.
    int Enter(wxDialog* dialog) override {
        // The toolkit's own dialogs are no TForm and give null here. The casts below then give
        // null too, so such a dialog is cancelled.
        auto* form = dynamic_cast<TForm*>(dialog);
        if (form && form->DfmData.Name == "Form_Esperar_Proceso") return wxID_NONE;
        // The others want something to be chosen first.
        const bool agrees = confirms && (dynamic_cast<TForm_Offset_Track*>(form) ||
                                         dynamic_cast<TForm_Tiempos_Tracks*>(form) ||
                                         dynamic_cast<TForm_Pregunta_Radios*>(form));
        // The dialog is never shown, so nothing in it would set its result. It is set by hand, to
        // agree with the value that the hook returns.
        if (agrees) form->ModalResult = ANSWER_Ok;
        return agrees ? wxID_OK : wxID_CANCEL;
    }

    // What the files of the open data would hold if they were saved now.
    std::map<std::string, std::string> Saved() {
        // The key is the full name of the element and the value is the content of its file, so two
        // of these maps can be compared as a whole, before and after a command.
        std::map<std::string, std::string> saved;
        std::filesystem::create_directories(raiz / "saved");
        const auto add = [&](TElementoGPS& e) {
            // GravateComo saves under another name. The name and both flags are noted first and
            // put back below, so that taking this picture doesn't itself alter the document that
            // is being tested.
            const TStringNomFitx name = e.nombre;
            const auto [isNew, isChanged] = std::pair(e.bits.nuevo, e.bits.modificado);
            // Only the file name is used, without its folder, so the real file isn't touched. Two
            // elements of the same name may share this copy, because it is read at once and kept
            // under the full name.
            const Path copy = raiz / "saved" / name.nom_fitx_ext().c_str();
            EXPECT_TRUE(e.GravateComo(copy.c_str(), error, nullptr, nullptr)) << error.c_str();
            saved[name.c_str()] = Lee(copy);
            e.nombre = name, e.bits.nuevo = isNew, e.bits.modificado = isChanged;
        };
        for (TVolGPS& track : document->Tracks()) add(track);
        for (TBalizas& waypoints : document->Balizas()) add(waypoints);
        for (int i = 0; i < document->Rutas().Numero(); i++) add(document->Rutas()[i]);
        for (int i = 0; TMapa* map = document->Mapas().ElemN(i); i++)
            if (map->VectorialEditable()) {
                bool hasData = false;
                // Vector maps are compared through their clipboard record instead of a saved file.
                const std::string record =
                    TClipboardObjsVarno::RecordOf(*map->vectorMap->GetPolilineas(), "", hasData);
                // What stands before the first ",1," is left out of the comparison. The mark has
                // to be there: substr throws if find returns npos.
                saved[map->nombre.c_str()] = record.substr(record.find(",1,"));
            }
        return saved;
    }
    // The tests take this number before and after a command. A greater one means that something is
    // now waiting to be saved.
    int Changed() const {
        VectorP<TElementoGPS> files(10, 10, false);
        document->Obten_Modificados(files);
        return files.Numero();
    }
    // While this is false, Enter cancels every dialog but the waiting form. When true, the three
    // forms that it names are accepted.
    bool confirms = false;

    // Draws a triangle with the editor, then adds an exact copy, a sublayer and a label, so that a
    // map, its layers and its shapes all have something in them. The kind only decides which part
    // is returned.
    TElementoGPS* MakeOfVectorMap(const std::string& kind) {
        Show<TMapa>(File("sheet.imp"));
        // Run returns a plain number, which for this command is the address of the new element.
        auto* const map = reinterpret_cast<TElementoGPS*>(Run(CMD_NewVectorMap, File("plots.mpv")));
        Run(CMD_EditVectorMap);
        TCjtoPolilineasCoords& lines = *view->Tool<LineEditor>().lines;
        Run(CMD_NewPolygon);
        for (const TPointIG p : {TPointIG(400, 100), TPointIG(600, 150), TPointIG(500, 400)}) Click(p);
        constexpr int kBelow = 7;
        // The sublayer gets the id 7, and the label below names the same id, which puts it into
        // that layer.
        lines.LayerOf(lines[0])->Sublayers().AddLayer(kBelow).nombre = "below";
        lines.NewFeature().CopyExactly(lines[0]);
        TLabelCoord label;
        label.texto = "label", label.capa_id = kBelow;
        lines.Anyade_Label(label);
        lines.Crea_Rects();
        // A feature is returned before Aborta2 is called, so its commands run with the editor
        // still at work. The other kinds are returned after it.
        if (kind == "Feature") return &lines[0];
        view->Aborta2();
        return kind == "Layers" ? &lines.capas : kind == "Layer" ? lines.LayerOf(lines[0]) : map;
    }

    // In a new document.
    TElementoGPS* Make(const std::string& kind) {
        Start();
        // "Empty" has no files at all. "Nothing" also returns null, but only at the end, when a
        // track and waypoints are open.
        if (kind == "Empty") return nullptr;
        if (kind == "Map") return &Show<TMapa>(File("sheet.imp"));
        if (kind == "Model") {
            Terrain holed{.west = 2.05, .north = 41.07};
            // Column 20 is -9999 in each row, which makes the hole. Elsewhere the height rises
            // with both: column 3, row 2 gives 650 + 21 + 2 = 673.
            holed.height = [](int column, int row) { return column == 20 ? -9999 : 650 + 7 * column + row; };
            return &Show<TRelieve>(holed.ByGdal(docs / "dem"));
        }
        // The prefix covers both "Layer" and "Layers".
        if (kind == "VectorMap" || kind == "Feature" || kind.starts_with("Layer"))
            return MakeOfVectorMap(kind);
        TBalizas& waypoints = Show<TBalizas>(SavedWaypoints("a.wpt"));
        TVolGPS& track = Show<TVolGPS>(SavedTrack("a.trk"));
        // The route is saved and then opened again from its file, so that it is tested as a route
        // with a file behind it.
        if (kind == "Route") {
            auto* const route = new TRuta(nullptr);
            for (const TBaliza& waypoint : waypoints) route->Anyade() = waypoint;
            Save(route, docs / "a.rte");
            return &Show<TRuta>(File("a.rte"));
        }
        // Point 20 is selected first, because the section is to begin at the selected point.
        if (kind == "Section" || kind == "EditedTrack") view->SetObjetoSeleccionado(&track, 20, true);
        if (kind == "Section") return Run(CMD_BeginSectionHere, nullptr, &track), &(*track.tramos)[0];
        if (kind == "EditedTrack") Run(CMD_EditTrack, nullptr, &track);
        if (kind == "Attachment")
            return waypoints.TeModifique(),
                   waypoints[0].CreateContenedor()->Anyade_Archivo(File("sheet.png"), "", TipoCont_Foto);
        if (kind == "Several") {
            VectorP<TElementoGPS> several(2, 2, false);
            several.Anyade(&track), several.Anyade(&waypoints[0]);
            return view->SetObjetosSeleccionados(several), view->GetObjetoSeleccionado();
        }
        // The whole table is built for each kind that comes this far, so the track needs a point
        // 20 even if another element is wanted.
        const std::map<std::string, TElementoGPS*> others = {
            {"Nothing", nullptr},           {"Track", &track},         {"EditedTrack", &track},
            {"Point", &track.puntos[20]},   {"Waypoints", &waypoints}, {"Waypoint", &waypoints[0]},
            {"Tracks", &document->Tracks()}};
        // A kind that isn't in the table makes at() throw, so a misspelt name fails instead of
        // passing as "Nothing".
        return others.at(kind);
    }
};

// The commands run one after the other in the same document, so each also meets what the former
// ones left behind. A new document is made only when the element is gone or the view has changed
// its state.
TEST_P(EveryCommand, RunsAndLeavesAViewThatPaints) {
    constexpr int kPoint = 1, kPaintEvery = 16;
    RefElemento e;
    TEnumEstadoWinMapa state = VIEW_Normal;
    for (int count = 0; const TComandasVarnoGPS id : kAllCommands) {
        if (!view->HasCommand(id) || NeedsReceiver(id)) continue;
        SCOPED_TRACE(id);
        const bool wantsElement = GetParam() != "Empty" && GetParam() != "Nothing";
        // The counter goes up for each command that is run, and its old value 0 forces the first
        // Make. Verifica_Objeto tells whether the element still exists after the last command.
        if (!count++ || view->Estado() != state || (wantsElement && !view->Verifica_Objeto(e))) {
            e = Make(GetParam());
            state = view->Estado();
            ASSERT_EQ(bool(e), wantsElement);
        }
        // Selecting one element would break up the selection of several. Files get a point
        // selected as well; -1 stands for no single point.
        if (GetParam() != "Several") view->SetObjetoSeleccionado(e, e && e->IsFile() ? kPoint : -1, true);
        // The result isn't used: asking for the state of the button just has to work for this
        // element too.
        view->Obten_Estado_Boton_2(id);
        EXPECT_NO_THROW(view->Ejecuta_Comanda_ObjD(id));
        // Commands may post work for later. It is run here, so that a failure shows under the
        // trace of the command that caused it.
        RunPosted();
        WithWindows::Wait(0);
        view->idc.modo = MODE_Flat;  // there is no window for OpenGL
        if (count % kPaintEvery == 0) Paint();
    }
}

// What is pasted may go into any file.
constexpr TComandasVarnoGPS kLeaveAFileChanged[] = {CMD_Paste};
// A map's file says which layers are shown.
constexpr TComandasVarnoGPS kOnlyShow[] = {CMD_ShowFile, CMD_ShowOrHide};

// Of the files that were open before: a new waypoint opens the usual one.
TEST_P(EveryCommand, IsUndoneToTheByte) {
    // Commands that are cancelled change nothing, so here they are told to go on.
    confirms = true, answer = ANSWER_Yes;
    constexpr int kPoint = 20;
    RefElemento e;
    TEnumEstadoWinMapa state = VIEW_Normal;
    std::map<std::string, std::string> before;
    // "fresh" says that the last command left no trace, so its document and the picture in
    // "before" can serve the next one. Otherwise both are made anew.
    for (bool fresh = false; const TComandasVarnoGPS id : kAllCommands) {
        // Undo and Redo move the list of steps themselves, and the test counts on that list.
        if (!view->HasCommand(id) || NeedsReceiver(id) || id == CMD_Undo || id == CMD_Redo) continue;
        SCOPED_TRACE(id);
        if (!fresh) {
            e = Make(GetParam());
            state = view->Estado();
            before = Saved();
        }
        view->SetObjetoSeleccionado(e, e && e->IsFile() ? kPoint : -1, true);
        const int steps = document->undo.Numero(), changed = Changed();
        view->Ejecuta_Comanda_ObjD(id);
        RunPosted();
        const bool undone = document->undo.Numero() > steps;
        while (document->undo.Numero() > steps) view->Tool<Removals>().Undo();
        RunPosted();
        const int stillChanged = Changed();
        auto after = Saved();
        // Files that the command opened are left out. One that has vanished still counts, because
        // its key is then missing in "after".
        std::erase_if(after, [&](const auto& file) { return !before.contains(file.first); });
        if (undone) {
            if (!std::ranges::count(kLeaveAFileChanged, id)) {
                EXPECT_LE(stillChanged, changed) << "Save stays lit";
            }
            EXPECT_EQ(after, before);
        } else if (!std::ranges::count(kLeaveAFileChanged, id) && !std::ranges::count(kOnlyShow, id)) {
            // Undo would take back something else.
            EXPECT_LE(stillChanged, changed) << "This changes data, and is no step of undo";
        }
        // A command that was undone is always followed by a new document, even if all bytes match,
        // so that the next one doesn't start from its leftovers.
        fresh = !undone && after == before && view->Estado() == state && view->Verifica_Objeto(e);
    }
}

// Goes down into groups of fields and collects the leaves that this element lets the user edit. A
// group itself is never listed.
void ListEditable(const TElementoGPS& e, const TCampos& fields, std::vector<TEnumCampo>& editable) {
    for (const TDatosCampo& entry : fields)
        if (entry.subcampos)
            ListEditable(e, *entry.subcampos, editable);
        else if (e.Campo_Global_Editable(entry.campo))
            editable.push_back(entry.campo);
}

TEST_P(EveryCommand, AndEveryChangeOfAField) {
    answer = ANSWER_Yes;
    const RefElemento e = Make(GetParam());
    if (!e) return;
    TCampos fields;
    e->Obten_Campos_Props(fields);
    // The groups have to be filled before ListEditable looks for fields within them.
    e->InflaSubCampos(fields);
    std::vector<TEnumCampo> editable;
    ListEditable(*e, fields, editable);
    for (const TEnumCampo field : editable) {
        if (field == CAMPO_FileName) continue;  // the file gets another name at once
        SCOPED_TRACE(field);
        TValCampo value;
        e->Retorna_Val_Campo_Global1(field, value, false, true);
        // Number and text are both changed, because which of them counts depends on the field.
        value.valor++;
        value.texto << "1";
        const auto before = Saved();
        const int steps = document->undo.Numero(), changed = Changed();
        ChangeField(document.get(), *e, field, value);
        // The change was refused or made no step, so there is nothing to take back.
        if (document->undo.Numero() == steps) continue;
        view->Tool<Removals>().Undo();
        const int stillChanged = Changed();
        const bool exact = Saved() == before;
        // This holds for all kinds: if undo doesn't restore each byte, the file must at least
        // still be marked as changed, or the user would lose the difference unawares.
        EXPECT_TRUE(exact || stillChanged) << "Save is grey, though something is left of the change";
        // Some of these get values that they hadn't.
        if (std::ranges::count(std::array{OBJ_Layer, OBJ_Map, OBJ_AttachedFile}, e->Tipo())) continue;
        EXPECT_TRUE(exact);
        EXPECT_LE(stillChanged, changed) << "Save stays lit";
    }
}

// Goes through submenus as well. A command passes if the view answers it or if it stands in one of
// the two lists of exceptions.
void ExpectAnswered(const TVectorComandas& menu) {
    constexpr TComandasVarnoGPS kOfTheWindow[] = {
        CMD_Separator, CMD_RecentFiles, CMD_ScaleBox, CMD_Calendar,   CMD_IconLibrary,
        CMD_LiveData,  CMD_DataTree,    CMD_Exit,     CMD_FullScreen, CMD_Options};
    constexpr TComandasVarnoGPS kWithNothingToDo[] = {CMD_FramesOfMapZones, CMD_Synchronise};
    for (const TItemComanda& item : menu) {
        if (item.submenu)
            ExpectAnswered(*item.submenu);
        else
            EXPECT_TRUE(TVisor_VarnoGPS::HasCommand(item.id) || std::ranges::count(kOfTheWindow, item.id) ||
                        std::ranges::count(kWithNothingToDo, item.id))
                << "Menus leave out command " << item.id << ": it needs a CommandRow in view/commands.";
    }
}

void ExpectValues(TElementoGPS& e, const TCampos& fields) {
    for (const TDatosCampo& entry : fields) {
        if (entry.subcampos) {
            ExpectValues(e, *entry.subcampos);
            continue;
        }
        TValCampo value;
        TParamsRetValCampo how;
        // An empty text is fine as long as the element says that it knows the field; a text is
        // fine even if it doesn't say so.
        EXPECT_TRUE(e.Retorna_Val_Campo_Global2(entry.campo, value, how) || value.texto.strlen())
            << "Field " << entry.campo
            << " stays empty: the element's Retorna_Val_Campo_Global2 (of a track: "
            << "tracks/fields/TrackFields.cpp) doesn't know it.";
    }
}

// Else they would be missing in menus and lists without a word.
TEST_P(EveryCommand, AndEveryFieldThatAnElementOffersIsAnswered) {
    TElementoGPS* const e = Make(GetParam());
    if (!e) return;
    TVectorComandas menu;
    view->SetMenuPopup1(menu, CME_Map, e);
    ExpectAnswered(menu);
    TCampos fields;
    e->Obten_Campos_Props(fields);
    e->InflaSubCampos(fields);
    // The list of tracks has its own set of columns, which may hold fields that the properties
    // don't show.
    if (e->Tipo() == OBJ_Track) {
        TCampos columns;
        columns.Set_Campos_ListaTracks();
        ExpectValues(*e, columns);
    }
    ExpectValues(*e, fields);
}

// Each name must be known to Make. The names also end the test names, for which GoogleTest takes
// only letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(With, EveryCommand,
                         testing::Values("Empty", "Nothing", "Track", "EditedTrack", "Point", "Section",
                                         "Tracks", "Route", "Waypoint", "Waypoints", "Attachment", "Map",
                                         "Model", "VectorMap", "Layers", "Layer", "Feature", "Several"),
                         [](const auto& info) { return info.param; });

using ShippedMenus = WithController;

TEST_F(ShippedMenus, HoldNoEntryThatNobodyAnswers) {
    LoadCommands(error);
    for (const int kind : {TC_MainMenu, TC_Buttons, TC_Buttons2D, TC_Buttons3D, TC_Keys, TC_MovingMap,
                           TC_LeftPanel, TC_PopupMap, TC_PopupTrack, TC_PopupWpt, TC_EditPolylines})
        ExpectAnswered(*GetVectorComandas_porTipo(kind));
    // The checks above are EXPECTs, which don't leave the test, so this is reached even when a
    // menu fails.
    DeleteCommandGlobals();
}

}  // namespace
