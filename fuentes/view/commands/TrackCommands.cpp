// The commands on whole tracks: opening, drawing, reshaping, cutting, joining and converting them.
#include <cstdlib>

#include "base/threads/TProcesosLentos.h"
#include "dialogs/tracks/TForm_Offset_Track.h"
#include "dialogs/tracks/TForm_Tiempos_Tracks.h"
#include "dialogs/tracks/TForm_Unir_Tracks.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/LiveModes.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/PointWaypoints.h"
#include "tracks/editing/TReductorPuntosTrack.h"
#include "tracks/editing/TrackTools.h"
#include "tracks/fields/FieldTexts.h"
#include "view/Messages.h"
#include "view/PanelNews.h"
#include "view/PendingDialogs.h"
#include "view/StatusTexts.h"
#include "view/ViewPainter.h"
#include "view/commands/Edits.h"
#include "view/commands/PointDeletion.h"
#include "view/editors/TEditTrack.h"
#include "view/terrain/Elevations.h"
#include "view/tools/LineEditor.h"
#include "view/tools/NewDrawing.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

using Call = const CommandCall&;

// The smallest number AskCount accepts, and the one at which reducing keeps just the two ends.
constexpr int kFewestPoints = 2;
constexpr int kDrawnWidth = 4;  // pixels
// Being negative, it fails the `ground >= 0` test in CreaNuevoTrack, and the place then keeps the
// altitude it came with.
constexpr float kNoGround = -9999;

// Asks for a number of points; the step runs if the track is still open by then.
void AskCount(TVisor_VarnoGPS& view, TVolGPS& track, const char* prompt, int proposed,
              std::function<void(TVolGPS&, int)> step) {
    // The answer may come after the command has ended, so the track is held as a reference and
    // looked up again; if it is gone, the answer is dropped without a message. `step` is copied
    // for the same reason, while the view is held by reference and must outlive the question. A
    // count above the track's size is lowered to it: 5000 for a track of 800 points passes 800.
    const auto read = [&view, step, asked = RefElemento(&track)](const DString& text) {
        char* end = nullptr;
        // strtol stops at the first character it can't use: "12x" leaves `end` at the x and is
        // refused. Empty text gives 0 and fails the minimum.
        const long count = std::strtol(text.c_str(), &end, 10);
        // "Type a whole number, 2 or more"
        if (*end || count < kFewestPoints)
            ShowMessage(PtrIdiomaDef->Vuelos[21900], MB_Error);
        else if (TVolGPS* open = view.Datos().Busca_Vuelo(asked))
            step(*open, int(std::min<long>(count, open->NumeroPuntos())));
    };
    view.Tool<PendingDialogs>().AskText(prompt, DString() << proposed, read);
}

// ---- Drawing

void CreaNuevoTrack(CommandCall& call, const TPuntoCoord* start) {
    TVisor_VarnoGPS& view = call.view;
    // Comes before the new track exists, so that it can't take the new drawing for an unfinished
    // one.
    view.Aborta();  // with what was only begun before
    auto track = std::make_unique<TVolGPS>(&view.Datos().Tracks());
    track->SetNewNameEditing();
    track->ancho = kDrawnWidth;
    // A way along roads may be meant for a bicycle.
    track->Category(CAMPO_CategoryActivity)->valor = kActivityNotSet;
    // Has to come before Altura_Suelo is asked for the height of the first point.
    Carga_Mejor_DEM_Aqui_I(view);
    if (start) {
        // A copy, because `start` may point at the coordinates of a waypoint in the document, and
        // the altitude set below must not reach it.
        TPuntoCoord place = *start;
        if (const float ground = view.Datos().Altura_Suelo(place, true, kNoGround); ground >= 0)
            place.alt = ground;
        track->Inserta_Punto(0, place, true);
    }
    // The track now belongs to the document, and `track` is empty: the lines below must go through
    // call.made. If nothing was added, no drawing begins, and the null in call.made tells the
    // caller so.
    if (!(call.made = AddNewFile(view, std::move(track)))) return;
    // The drawing is registered first, then the editor opens on the track, and last the line
    // editor is told to append, so that clicks add points. The cast holds because the file just
    // added was made as a TVolGPS.
    view.Tool<NewDrawing>().Begin(*call.made);
    view.Tool<TEditTrack>().Inicia(static_cast<TVolGPS&>(*call.made), -1);
    view.Tool<LineEditor>().mode = LineEditor::Appending;
    view.Actu_Checks_Global();
}

void Muestra_Aviso_Edit_Track() {
    // "Click on the map to add points. Escape..."
    ShowNotice(PtrIdiomaDef->Vuelos[169], Config->Windows.Mostrar_Aviso_Tracks_Cntr);
}

void Click_Command_Vuelos_Crear_Track(CommandCall& call) {
    if (!HasMapToDrawOn(call.view)) return;
    CreaNuevoTrack(call, nullptr);
    // call.made is null if the track couldn't be added; a hint about clicking points would then be
    // wrong.
    if (call.made) Muestra_Aviso_Edit_Track();
}

void Click_Command_Popup_Vuelos_Empezar_Track_Aqui(CommandCall& call) {
    // A waypoint under the click wins over the click itself, so the track begins exactly at its
    // coordinates. If there is neither a waypoint nor a place on the map, nothing happens.
    if (const TBaliza* waypoint = call.view.Datos().Busca_Waypoint(call.element))
        CreaNuevoTrack(call, &waypoint->Coord);
    else if (TPuntoCoord place; call.view.GetClickCoord(place))
        CreaNuevoTrack(call, &place);
}

void Click_Command_Popup_Vuelos_Editar(CommandCall& call, TVolGPS& track) {
    TEditTrack& editor = call.view.Tool<TEditTrack>();
    // The same command ends the editing of this track. The test comes before the one for
    // read-only, which just keeps a new edit from starting and says nothing.
    if (editor.Track() == &track) return call.view.Aborta2();
    if (!track.EsSoloLectura()) editor.Inicia(track, PointOf(call));
}

// ---- Reshaping

void Click_Command_Popup_Vuelos_Reducir_Puntos2(TVisor_VarnoGPS& view, TVolGPS& track, int count) {
    const int before = track.NumeroPuntos();
    // AskCount lowers larger answers to the track's size, so accepting the proposed number ends
    // here, before an edit is begun.
    if (count >= before) return;
    ChangeElement(view, track, [&] {
        const TRelojTierra busy;
        TVolPolilinea line(track);
        // With exactly 2, the reducer isn't needed: of 100 points, those from 1 to 98 go, and the
        // first and last stay. `before` is fixed ahead of the removal, so the test for the last
        // point doesn't shift while points go.
        if (count > kFewestPoints)
            TReductorPuntosTrack(line).Reduce(count);
        else
            track.RemovePoints([=](int i) { return i > 0 && i < before - 1; });
        // The reducer may have found nothing to drop. Returning false reports that to
        // ChangeElement, and the track isn't marked as modified.
        if (track.NumeroPuntos() == before) return false;
        track.TeModifique();
        return true;
    });
}

void Click_Command_Popup_Vuelos_Reducir_Puntos(CommandCall& call, TVolGPS& track) {
    // bind_front fixes the view and leaves the track and the count for AskCount to fill in.
    // std::ref is needed, as the view would be copied otherwise. `call` isn't kept, because the
    // answer may come after it has ended.
    AskCount(call.view, track, PtrIdiomaDef->Vuelos[232], track.NumeroPuntos(),  // "Number of points"
             std::bind_front(Click_Command_Popup_Vuelos_Reducir_Puntos2, std::ref(call.view)));
}

void Click_Command_Popup_vuelos_Eliminar_Aberrantes(CommandCall& call, TVolGPS& track) {
    // Taken before the edit, to work out afterwards how many points went.
    const int points = track.NumeroPuntos();
    ChangeElement(call.view, track, [&] {
        const TRelojTierra busy;
        // Whether something changed is read from the version, so a change that leaves the number
        // of points alone counts as well.
        const auto before = track.Version();
        track.Elimina_Puntos_Aberrantes();
        return track.Version() != before;
    });
    // From 1200 points down to 1195 gives 5 and the first message. A difference of 0 also covers
    // an edit that wasn't carried out.
    if (const int removed = points - track.NumeroPuntos())  // "Points removed: %d"
        ShowMessage(DString().Dsprintf(PtrIdiomaDef->Vuelos[22610], removed), MB_Information);
    else
        ShowMessage(PtrIdiomaDef->Vuelos[22611],
                    MB_Information);  // "The track has no stray points."
}

bool MayDeleteStops(TVolGPS& track) {
    // The range that stays includes `first` and excludes `second`: with 10 and 90 in a track of
    // 100 points, 0 to 9 and 90 to 99 go. Without a range, there is nothing to ask about and the
    // answer is yes.
    const auto stay = PointsBetweenStops(track);
    return !stay || MayDeletePoints(track, [&](int i) { return i < stay->first || i >= stay->second; });
}

void Click_Command_Popup_Vuelos_Eliminar_Parados_Inicio_Fin(CommandCall& call, TVolGPS& track) {
    // The comma makes the result true whatever the call gives, since
    // Hay_Parados_Despegue_Aterrizaje has been asked before this runs. The closing message needs
    // both the consent and an edit that was carried out.
    const auto remove = [&] { return track.Elimina_Parado_Despegue_Aterrizaje(false), true; };
    // "The track has no stops at its start or end."
    if (!track.Hay_Parados_Despegue_Aterrizaje()) ShowMessage(PtrIdiomaDef->Vuelos[21901], MB_Information);
    // "The stops at the start and the end were..."
    else if (MayDeleteStops(track) && ChangeElement(call.view, track, remove))
        ShowMessage(PtrIdiomaDef->Vuelos[120], MB_Information);
}

bool Click_Command_Popup_Vuelos_Invertir(TVolGPS& track) {
    // Reversing has no case that leaves the track as it was, so the result is fixed. The bool is
    // there for TrackChangeRow, which ReverseRow passes this function to.
    track.Invertir();
    return true;
}

void Click_Command_Popup_Vuelos_Asignar_Tiempos_Vel(CommandCall& call, TVolGPS& track) {
    // The dialog runs inside the edit because it changes the track itself; its result says whether
    // it did. The question comes first, so that a refusal begins no edit.
    if (track.PreguntaModificarTiempos())
        ChangeElement(call.view, track, [&] { return TForm_Tiempos_Tracks().Ejecuta(track); });
}

void Click_Command_Popup_Vuelos_Desplazar(CommandCall& call, TVolGPS& track) {
    vector2D metres(0, 0);
    double gps = 0, barometric = 0;
    TDifTemps time;
    // Unlike the dialog for times, this one just fills in the offsets and doesn't get the track,
    // so the edit begins after it is accepted. Desplaza_Todo then reports whether the offsets
    // changed something.
    if (TForm_Offset_Track().Ejecuta(metres, gps, barometric, time, TitleOf(call), true, true, true, false))
        ChangeElement(call.view, track,
                      [&] { return track.Desplaza_Todo(metres, float(gps), float(barometric), time); });
}

CommandRow SecondRecordingRow(TComandasVarnoGPS id, TForm_Unir_Tracks::Mode mode, ETipoArchivo files) {
    // The row outlives this function, so the mode and the file type are copied into the lambda.
    return TrackRow(id, [=](CommandCall& call, TVolGPS& track) {
        TStringNomFitx file;
        if (!Get_Nombre_Archivo(files, file, GNA_Abrir, TitleOf(call))) return;
        // The second recording is never added to the document: it lives until this statement ends,
        // which is long enough for the dialog to take its values. A cancelled file name or a
        // failed load leaves the track untouched.
        if (TVolGPS other; ElemsIO.Abre_Elemento_Msg(other, file))
            ChangeElement(call.view, track, [&] { return TForm_Unir_Tracks().Execute(track, other, mode); });
    });
}

// ---- Cutting, joining, converting

void Click_Command_Popup_Vuelos_Cortar_Aqui_Tracks(CommandCall& call, TVolGPS& track, int point) {
    TEditTrack& editor = call.view.Tool<TEditTrack>();
    // Noted before the cut, since it decides at the end whether editing moves on to the rest.
    const bool isEdited = editor.Track() == &track;
    // Stays alive to the end of the function, so that it spans the cut, the added file and the way
    // back for undo.
    const CompleteEdit complete(call.view.Datos().undo, track);
    auto rest = std::make_unique<TVolGPS>(&call.view.Datos().Tracks());
    bool isEnd = false;
    const auto cut = [&] {
        // The click may lie between two points, so the index is settled inside the edit and
        // replaces the one passed in. The test for the ends and goBack use the new index. In a
        // track of 50 points, 0 and 49 are refused, as one side would have no stretch left.
        point = PointAtClick(call, track, point);
        isEnd = point == 0 || point == track.NumeroPuntos() - 1;
        return !isEnd && (track.Corta_Track(point, *rest), true);
    };
    const bool isCut = ChangeElement(call.view, track, cut);
    // "A track can't be cut at its first or last point."
    if (isEnd) call.view.Tool<StatusTexts>().Tell(PtrIdiomaDef->Vuelos[21914], true);
    // Reached with no cut both at an end and when the edit was refused; `rest` is then freed with
    // its pointer.
    if (!isCut) return;
    rest->Set_Color_Aleatorio();
    // The last argument ties this to the cut before it, in the way AddPieces does for its later
    // pieces.
    call.made = AddNewFile(call.view, std::move(rest), true);
    if (!call.made || !isEdited) return;
    // Who edits goes on with the rest, and after undo with the whole.
    editor.Inicia(static_cast<TVolGPS&>(*call.made), -1);
    // References are used instead of pointers, because undo can come long after either track was
    // closed. The editor moves back just if it is still on the rest; if another track is being
    // edited by then, it is left alone.
    const auto goBack = [&editor, whole = RefElemento(&track), rest = RefElemento(call.made), point] {
        if (rest && editor.Track() == rest) editor.Inicia(static_cast<TVolGPS&>(*whole), point);
    };
    RememberHow(call.view, track, goBack, 0, true);
}

void AddPieces(TVisor_VarnoGPS& view, const TVolGPS& track, int mode, int size) {
    // The vector doesn't own the pieces. The unique_ptrs below take them over at once, so the
    // early return frees them; an owning vector would delete them a second time.
    VectorP<TVolGPS> pieces(10, 100, false);
    track.Parte_en_Vuelos(mode, pieces, size);
    std::vector<std::unique_ptr<TVolGPS>> owned;
    for (TVolGPS& piece : pieces) owned.emplace_back(&piece);
    // A single piece is the whole track again, so nothing is added and the message gives the
    // reason that fits the mode.
    if (owned.size() < 2) {
        const auto& texts = PtrIdiomaDef->Vuelos;
        ShowMessage(mode == TVolGPS::kSplitAtPauses
                        ? texts[21902]  // "The recording of this track has no long pauses."
                    : mode == TVolGPS::kSplitBySize
                        ? texts[21911]   // "The track has no more points than that."
                        : texts[21910],  // "The track has only one section."
                    MB_Information);
        return;
    }
    const PanelsWait untilAllAreAdded(view);
    bool grouped = false;
    for (auto& piece : owned) {
        piece->Set_Color_Aleatorio();
        // `grouped` turns true with the first piece that is really added: three pieces are added
        // with false, true, true, and if the first fails, the second still opens the group. `|=`
        // has no short circuit, so the call is made for each piece.
        grouped |= AddNewFile(view, std::move(piece), grouped) != nullptr;
    }
}

void Click_Command_Popup_Vuelos_Separar(CommandCall& call, TVolGPS& track) {
    constexpr int kProposedSize = 500;
    // The order matters: the chosen row is used directly as the split mode, so the texts must
    // follow the values of the kSplit constants.
    VectorS<DString> ways;  // at pauses, by size, by sections
    const auto& texts = PtrIdiomaDef->Vuelos;
    // "Where its recording pauses for long", "Into pieces of one size", "Into its sections"
    for (const char* text : {texts[21903], texts[21904], texts[21905]}) ways.Anyade(text);
    int mode = TVolGPS::kSplitAtPauses;
    bool later = false;
    // "How do you want to split the track?"
    if (!call.view.Tool<PendingDialogs>().Ejecuta_Dialog_Radios(ways, mode, PtrIdiomaDef->Vuelos[21906],
                                                                PtrIdiomaDef->ProgramName(), later))
        return;
    // Pauses and sections need no size and are split at once. For the size a second question
    // follows, with 500 proposed; its answer may come later, so the lambda keeps the view and gets
    // the track anew.
    if (mode != TVolGPS::kSplitBySize) return AddPieces(call.view, track, mode, 0);
    AskCount(
        call.view, track, PtrIdiomaDef->Vuelos[232], kProposedSize,  // "Number of points"
        [&view = call.view](TVolGPS& open, int size) { AddPieces(view, open, TVolGPS::kSplitBySize, size); });
}

// Into a new track; all stay open as they are.
void Une__Tracks(CommandCall& call, VectorP<TVolGPS>& tracks) {
    const auto start = [](const TVolGPS* track) { return track->Hora__Salida().Segs1970(); };
    // These pointers own nothing. They allow the tracks to be sorted without touching the caller's
    // list.
    std::vector<TVolGPS*> order;
    for (TVolGPS& track : tracks) order.push_back(&track);
    // If the question isn't asked, this value stands: the joining goes on, but not by time.
    int answer = ANSWER_No;
    // One track without a date is enough to rule out the order by time, and then the question is
    // left out.
    const bool dated = std::ranges::none_of(order, &TVolGPS::Track_sin_Fecha);
    if (dated) {
        DString question = PtrIdiomaDef->Vuelos[21907];  // "Join the tracks in the order of their times?"
        constexpr size_t kMostNamed = 10;
        question << "\n";
        // Keeps the message box at a readable height. With 14 tracks, ten names are followed by "…
        // (14)", which is the total and not the number left out.
        for (TVolGPS* track : order | std::views::take(kMostNamed)) {
            DString name;
            track->Nom__Elemento(name);
            question << "\n" << name;
        }
        if (order.size() > kMostNamed) question << "\n… (" << order.size() << ")";
        answer = ShowMessage(question, MB_YesNoCancel | MB_Question);
    }
    // No still joins, in the order the tracks came in. Cancel, or closing the box, ends the
    // command.
    if (answer != ANSWER_Yes && answer != ANSWER_No) return;
    const bool byTime = answer == ANSWER_Yes;
    // Stable, so tracks that start in the same second keep their order. The partition below is
    // stable too and keeps this order within the recorded tracks and within the others.
    if (byTime) std::ranges::stable_sort(order, {}, start);
    // The first one keeps its direction: a recorded one, whose times would be wrong.
    std::ranges::stable_partition(order, [](TVolGPS* track) { return IsRecorded(*track); });
    auto joined = std::make_unique<TVolGPS>(&call.view.Datos().Tracks());
    // The first track is copied, and the others are joined to the copy, so the original isn't
    // changed.
    joined->Asigna_Vuelo(*order.front());
    joined->color = order.front()->color;  // as each part keeps its own
    // Must not own its entries: `joined` belongs to the unique_ptr and the others to the document.
    VectorP<TVolGPS> parts(10, 100, false);
    parts.Anyade(joined.get());
    // The first one is already in the list as its copy; without the drop it would be joined twice.
    for (TVolGPS* track : order | std::views::drop(1)) parts.Anyade(track);
    DString error;
    // On failure `joined` is freed here, and the document has not been touched.
    if (!Une_Tracks(parts, error, false, byTime, true)) return call.view.ShowError(error);
    call.made = AddNewFile(call.view, std::move(joined));
    // "One of the tracks has no times, so their nearest ends are joined..."
    if (!dated) call.view.Tool<StatusTexts>().Tell(PtrIdiomaDef->Vuelos[21912], true);
}

// Those that are selected together, else all that are visible.
void Click_Command_Vuelos_Unir(CommandCall& call) {
    TDatos_VarnoGPS& document = call.view.Datos();
    VectorP<TVolGPS> tracks(10, 100, false);
    for (TElementoGPS& e : document.selection.elems)
        if (TVolGPS* track = document.Busca_Vuelo(&e)) tracks.Anyade(track);
    // One selected track can't be joined with itself, so the selection is dropped and the visible
    // tracks are taken instead, which may or may not include it.
    if (tracks.Numero() < 2) {
        tracks.Vacia();
        for (TVolGPS& track : document.Tracks())
            if (IsShown(track)) tracks.Anyade(&track);
    }
    // "A protected track cannot be joined."
    for (const TVolGPS& track : tracks)
        if (track.bits.protegido) return void(ShowMessage(PtrIdiomaDef->Vuelos[321], MB_Error));
    // The row is enabled by the number of visible tracks, while the list is built here anew, so
    // the count is tested again.
    if (tracks.Numero() >= 2) Une__Tracks(call, tracks);
}

void Click_Command_Popup_Vuelos_Convert_Ruta(CommandCall& call, TVolGPS& track) {
    constexpr int kProposedWaypoints = 10;
    // For a track of 6 points, AskCount lowers the proposed 10 to 6. The route is built inside the
    // lambda, when the count is known; as `call` may be over by then, call.made isn't set.
    AskCount(call.view, track, PtrIdiomaDef->Rutas[36], kProposedWaypoints,  // "Number of route points"
             [&view = call.view](TVolGPS& open, int count) {
                 auto route = std::make_unique<TRuta>();
                 TMonitorProc monitor;
                 Convierte_Track_a_Ruta(open, *route, TRACKRUTA_WithPaths, count, monitor);
                 AddNewFile(view, std::move(route));
             });
}

// ---- Flights

void Click_Command_Popup_Vuelos_CrearWPTTermicas(CommandCall& call, TVolGPS& track) {
    // Not yet in the document: if no thermal is found, the return below frees it and no empty file
    // is left behind.
    auto file = std::make_unique<TBalizas>(&call.view.Datos().Balizas());
    track.Calcula_Balizas_Termicas(*file);
    // "No thermals"
    if (!file->Numero()) return void(ShowMessage(PtrIdiomaDef->Vuelos[21802], MB_Information));
    // Becomes the folder for waypoints followed by the translated word and "%d.wpt"; the automatic
    // numbering fills in the %d.
    TStringNomFitx pattern = Config->GetDirWpts();
    // "Thermals"
    file->SetNewNameAutoNumeric(pattern << (DString(PtrIdiomaDef->Vuelos[186]) << "%d.wpt"));
    call.made = AddNewFile(call.view, std::move(file));
}

// The wind follows from the points: the track isn't changed by it, and keeps its signature.
void Click_Command_Popup_Vuelos_Calcular_Viento(CommandCall& call, TVolGPS& track) {
    // The winds are computed from the values that this brings up to date, so the order matters.
    // Neither call goes through ChangeElement, so no undo step is made.
    track.Recalculate();
    track.Calcula_Vientos();
    // "The wind can only be computed where a..."
    if (track.Vel_Viento_Punto(track.NumeroPuntos() - 1) < 0)
        ShowMessage(PtrIdiomaDef->Vuelos[21803], MB_Information);
    else
        Config->Tracks.ShowWindArrows = true;
    // Runs in both cases, since the values of the points were recomputed even where no wind came
    // out.
    call.view.Modificado_Objetos(false, &track);
}

// ---- How all tracks are shown

// Of a track that is being recorded, the end would be the start.
CommandRow ReverseRow() {
    // Takes the usual row for a change and replaces its state alone. A live track is still allowed
    // once recording is off.
    CommandRow row = TrackChangeRow(CMD_ReverseTrack, Click_Command_Popup_Vuelos_Invertir);
    row.state = [](Call call) {
        const TVolGPS* const track = TrackOf(call);
        return CommandState{track && !(track->en_vivo && Config->Estado_Ploteo != RECORDING_Off)};
    };
    return row;
}

void Click_Command_Vuelos_ColorVariable(CommandCall& call) {
    auto& fields = Config->Campos;
    // The parameter must not be null, as its first character is read. "3" chooses field 3. Without
    // one the command toggles: with field 5 on, 5 is kept in ColorearOld and kNoField is set; the
    // next call finds colouring off and brings 5 back.
    int field = *call.param ? std::atoi(call.param) : int(kNoField);
    if (!*call.param && fields.Colorear < 0)
        field = fields.ColorearOld;
    else if (!*call.param)
        fields.ColorearOld = int(fields.Colorear);
    call.view.Tool<ViewPainter>().Set_ColorVariable(TEnumCampo(field));
}

CommandState ColouredBy(Call call) {
    const int field = Config->Campos.Colorear;
    // With a parameter, the mark shows that very field; without one, it shows that some field is
    // on.
    return {true, *call.param ? field == std::atoi(call.param) : field >= 0};
}

void Click_Command_Vuelos_SetLegMode(CommandCall& call) {
    const int mode = std::atoi(call.param);
    // The empty text is tested by itself, because atoi turns it into 0, which could be taken for a
    // mode. Choosing the present mode again saves recalculating all tracks.
    if (!*call.param || mode == Config->Tracks.TrackLegMode) return;
    Config->Tracks.TrackLegMode = mode;
    // The selection and the highlighted object may belong to the old division into sections, so
    // both are dropped before the tracks are recalculated.
    call.view.SetObjetoSeleccionado(nullptr, -1, true);
    call.view.SetObjetoSenyalado(nullptr, TVisor_VarnoGPS::kSamePart);
    call.view.Datos().tracks_RecalculaTodos();
    call.view.Modificado_Objetos(false, nullptr);
}

}  // namespace

CommandRows TrackCommands() {
    return {
        // "Open track"
        {CMD_OpenTracks, TABLE_Global,
         [](CommandCall& call) { call.view.FileOpen(call.param, TA_Vuelos, PtrIdiomaDef->Menu[6]); }},
        TrackRow(CMD_CloseTrack, [](CommandCall& call, TVolGPS& track) { call.view.CloseFile(track); }),
        TrackRow(CMD_SaveTrack, [](CommandCall& call, TVolGPS& track) { call.view.SaveFile(track); }),
        TrackRow(CMD_SaveTrackAs,
                 [](CommandCall& call, TVolGPS& track) {
                     if (track.descargando) return;
                     track.Anula_Nombre_Logbook();
                     // Copied after the logbook name is dropped, so the comparison below sees just
                     // what SaveFileAs did to the name.
                     const TStringNomFitx before = track.nombre;
                     call.view.SaveFileAs(track);
                     // Else it would go on in its new file. Cancelled or exported, it isn't over.
                     if (track.nombre.View() != before.View() && IsLeftOpen(track))
                         call.view.Ejecuta_Comanda(CMD_StopRecording);
                 }),
        TrackRow(CMD_CloseAllOtherTracks,
                 [](CommandCall& call, TVolGPS& track) {
                     // The last argument is the track that stays open; CMD_CloseAllTracks uses the
                     // same function without it.
                     CloseAllOf(call.view, call.view.Datos().Tracks(), &track);
                 }),
        {CMD_CloseAllTracks, TABLE_Global,
         [](CommandCall& call) { CloseAllOf(call.view, call.view.Datos().Tracks()); },
         [](Call call) { return CommandState{call.view.Datos().Tracks().Numero() > 0}; }},

        {CMD_NewTrack, TABLE_Desktop, Click_Command_Vuelos_Crear_Track},
        {CMD_NewTrackFromHere, TABLE_Desktop, Click_Command_Popup_Vuelos_Empezar_Track_Aqui, WithMap},
        TrackRow(CMD_EditTrack, Click_Command_Popup_Vuelos_Editar),

        TrackRow(CMD_ReducePoints, Click_Command_Popup_Vuelos_Reducir_Puntos),
        TrackRow(CMD_RemoveOutliers, Click_Command_Popup_vuelos_Eliminar_Aberrantes),
        TrackRow(CMD_RemoveStopsAtStartAndEnd, Click_Command_Popup_Vuelos_Eliminar_Parados_Inicio_Fin),
        ReverseRow(),
        TrackRow(CMD_SetTimesBySpeed, Click_Command_Popup_Vuelos_Asignar_Tiempos_Vel),
        TrackRow(CMD_ShiftTrack, Click_Command_Popup_Vuelos_Desplazar),
        SecondRecordingRow(CMD_ImportBarogram, TForm_Unir_Tracks::WithAltitudes, TA_Vuelos),
        SecondRecordingRow(CMD_ImportHeartRates, TForm_Unir_Tracks::SensorsOnly, TA_Pulsos),

        PointRow(CMD_CutTracksHere, Click_Command_Popup_Vuelos_Cortar_Aqui_Tracks),
        TrackRow(CMD_SplitTrack, Click_Command_Popup_Vuelos_Separar),
        {CMD_JoinTracks, TABLE_Desktop, Click_Command_Vuelos_Unir,
         [](Call call) { return CommandState{call.view.Datos().Tracks().Numero_Visibles() >= 2}; }},
        TrackRow(CMD_ConvertIntoRoute, Click_Command_Popup_Vuelos_Convert_Ruta),
        TrackRow(CMD_WaypointsAtThermals, Click_Command_Popup_Vuelos_CrearWPTTermicas),
        TrackRow(CMD_ComputeWind, Click_Command_Popup_Vuelos_Calcular_Viento),
        TrackChangeRow(CMD_ComputeCentrifugalForce,
                       [](TVolGPS& track) { return track.Calcula_Aceleraciones_Puntos(); }),

        {CMD_ColourByValue, TABLE_Global, Click_Command_Vuelos_ColorVariable, ColouredBy},
        {CMD_ColourTrackByValue, TABLE_Global, Click_Command_Vuelos_ColorVariable, ColouredBy},
        {CMD_SectionsOfTracks, TABLE_Global, Click_Command_Vuelos_SetLegMode,
         [](Call call) {
             // An empty parameter would read as mode 0, so it is ruled out first.
             return CommandState{true, *call.param && std::atoi(call.param) == Config->Tracks.TrackLegMode};
         }},
    };
}
