/*
 * Runs scripts on a thread of their own and ties their names, assignments and calls to the
 * program's elements. Run sets up the thread, lets the work call the interpreter, and then brings
 * the view up to date. The interpreter comes back through Ejecuta_Asignacion3 and
 * Ejecuta_Funcion3, which resolve words with Interpreta_Word_Var. Program elements are kept as
 * numbers in handles, and Element finds them again under Hold. Changed gathers the altered tracks
 * until Update. `running` and `changesOfUser` are common to all scripts that open each other.
 */
#include "view/script/TVarnoScript.h"

#include "base/ErrorTexts.h"
#include "base/Meanwhile.h"
#include "base/threads/TThreadZKV.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/lifetime/RefElemento.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/PanelNews.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"
#include "view/script/BuiltIns.h"
#include "view/script/ScriptThread.h"

namespace {

constexpr char kInternal[] = "Internal VarnoScript Error";
constexpr char kCoordinateMark = 'C', kBeforeAltitude = ';';

int running = 0;                        // scripts that have opened each other
std::set<ElementNumber> changesOfUser;  // the files that had unsaved ones before the first of them

std::set<ElementNumber> ChangedFiles(TVisor_VarnoGPS& view, const std::set<ElementNumber>& without) {
    VectorP<TElementoGPS> changed(10, 10, false);
    view.Datos().Obten_Modificados(changed);
    std::set<ElementNumber> files;
    for (TElementoGPS& e : changed)
        if (const ElementNumber number = NumberOfElement(&e); !without.contains(number)) files.insert(number);
    return files;
}

bool IsWord(const TTokenCS& token, std::string_view word) {
    return token.kind == TK_Word && token.text.View() == word;
}

// Reads back what SetAsCoordPtr wrote. The mark alone is a place that isn't set. With the ';' at
// index 9, substr(1, 8) takes the characters between the two marks, and the altitude is read from
// index 10 on.
TPuntoCoord WrittenCoordinate(const TTokenCS& value) {
    TPuntoCoord place;
    const std::string written(value.text.View());
    if (written.size() == 1) return place;
    const size_t end = written.find(kBeforeAltitude);
    Verifica(place.Lee_Str(written.substr(1, end - 1).c_str(), ",", PROY_LatLon), kWrongCoordinate);
    place.alt = float(Datof(written.c_str() + end + 1));
    return place;
}

std::vector<RefElemento> SelectedElements(TVisor_VarnoGPS& view) {
    TElementoGPS* const selected = view.GetObjetoSeleccionado();
    // A multiple selection is an element of its own that holds the others, so its members are
    // listed instead of it.
    if (selected != &view.Datos().selection) return {selected};
    std::vector<RefElemento> all;
    for (TElementoGPS& e : view.Datos().selection.elems) all.emplace_back(&e);
    return all;
}

// What the user had selected, when the script has closed all that it selected itself.
void SelectAgain(TVisor_VarnoGPS& view, const std::vector<RefElemento>& before) {
    // Whatever is selected now, by the script or still from before, is left alone.
    if (view.GetObjetoSeleccionado()) return;
    VectorP<TElementoGPS> still(10, 10, false);
    for (TElementoGPS* const e : before)
        if (view.Verifica_Objeto(e)) still.Anyade(e);
    view.SetObjetosSeleccionados(still);
}

}  // namespace

void ThrowNaming(const char* message, std::string_view name) {
    throw TXErrorScript{WithName(message, std::string(name).c_str())};
}

void SetAsCoordPtr(TTokenCS& result, const TPuntoCoord& place) {
    DString written;
    written << kCoordinateMark;
    if (place.Rellenado()) {
        place.Graba_Str(written, ",", PROY_LatLon);
        // Nine significant digits bring a float back exactly when it is read again.
        written << kBeforeAltitude << DString().Dsprintf("%.9g", double(place.alt));
    }
    result = TTokenCS(TK_Reference, written.View());
}

// ---- Running

bool TVarnoScript::Run(const std::function<bool()>& work, DString& error) {
    opened.clear();
    if (running >= kDeepestCall) return Fail(error, "Too many nested scripts");
    // Files that earlier runs of this object left unsaved don't count as the user's. If he had
    // changed file 7 and a run then changes file 9, `ownChanges_` becomes {9}, and the next run
    // finds {7} here again.
    if (running == 0) changesOfUser = ChangedFiles(view, ownChanges_);
    ScriptThread thread;
    TMonitorProc progress;
    bool done = false;
    const std::vector<RefElemento> selected = SelectedElements(view);
    const TUndoEditElementoGPS::OneAction together(view.Datos().undo);
    {
        view.Tool<ViewPainter>().HoldPicture();
        bool& blank = view.Tool<ViewPainter>().blank;
        const Meanwhile nested(running, running + 1);
        const Meanwhile ownThread(thread_, &thread);
        const Meanwhile ownMonitor(monitor, &progress);
        const Meanwhile blankMeanwhile(blank, true);
        // Each ScriptThread counts its turns from 0, so a list kept from another run could pass
        // for a current one in Children. Hence it is dropped before the work and once more after
        // it.
        children_ = {};
        showMap = false;
        view.Tool<PanelNews>().Hold();
        thread.Run([&] { done = work(); }, progress);
        // Has to come before the block ends: Update calls Hold, which needs `thread_` to be set.
        Update();
        children_ = {};
    }
    // Only the outermost script does this. One opened by another leaves the selection and the
    // record of changes to it.
    if (running == 0) {
        ownChanges_ = ChangedFiles(view, changesOfUser);
        SelectAgain(view, selected);
        view.Tool<PanelNews>().Tell();
    }
    TellNotes();
    if (std::exchange(changed_, false)) view.Modificado_Objetos(false, nullptr);
    view.Invalidate(nullptr);
    return done;
}

bool TVarnoScript::HasChangesOfUser(TElementoGPS& file) const {
    // Both must hold: the file was unsaved before the first script began, and it still is. Once
    // the script has saved it, the answer is no.
    return file.Modificado() && changesOfUser.contains(NumberOfElement(&file));
}

// Such as that a file was damaged. A box for each would hold up who converts thousands.
void TVarnoScript::TellNotes() {
    constexpr size_t kMostTold = 20;
    if (notes_.empty()) return;
    DString all;
    for (size_t i = 0; i < std::min(notes_.size(), kMostTold); i++) all << (i ? "\n" : "") << notes_[i];
    // The number is the total, not the rest: 25 notes give 20 lines and then "... (25)".
    if (notes_.size() > kMostTold) all << "\n... (" << int(notes_.size()) << ")";
    notes_.clear();
    ShowNote(all);
}

bool Abre_Script(TVisor_VarnoGPS& view, const TStringNomFitx& file, const char* prefix) {
    DString text, error;
    TVarnoScript script(view);
    StatusTexts& status = view.Tool<StatusTexts>();
    // "The script has ended: %s"
    const DString ended = WithName(PtrIdiomaDef->DudazUZI[24130], file.nom_fitx_ext());
    status.Withdraw(ended);  // tells of the run before
    // The prefix and the file are run as one text. When the file can't be read, no thread is
    // started and `error` already tells why.
    const bool done = ReadTextFile(file, text, error) &&
                      script.Run([&] { return script.Ejecuta(DString(prefix) << text, error); }, error);
    // "The script %s has stopped here. What it has done so far stays."
    DString stopped = WithName(PtrIdiomaDef->DudazUZI[24131], file.nom_fitx_ext());
    // "The script %s has stopped at line %d. What it has done so far stays."
    if (const int line = script.FailedLine())
        stopped.Dsprintf(PtrIdiomaDef->DudazUZI[24132], file.nom_fitx_ext().c_str(), line);
    // `running` is above 0 here when another script has opened this one. Then the bare error is
    // shown, without the sentence on where it stopped.
    if (!done && error.strlen()) ShowMessage(running ? error : error << "\n\n" << stopped, MB_Error);
    view.Modificado_Objetos(false, nullptr);
    if (done)
        status.TellWhoReturns(ended);
    else if (!error.strlen())  // cancelled
        status.Tell(stopped, true);
    return done;
}

// `thread_` is set only while Run is at work, so these three and OnMainThread can't be called
// outside it.
void TVarnoScript::Hold() { thread_->Hold(); }
void TVarnoScript::Release() { thread_->Release(); }
void TVarnoScript::BetweenStatements() { thread_->ReleaseIfDue(); }

// Does the call on the main thread while the script waits. Pending track changes are worked off
// first, so that the call meets up-to-date figures. Painting is allowed during the call;
// afterwards the map is blanked again, unless `showMap` is set, which the call itself may have
// done.
void TVarnoScript::OnMainThread(const std::function<void()>& call) {
    thread_->OnMainThread([&] {
        Update();
        const GatheredErrors errors;
        bool& blank = view.Tool<ViewPainter>().blank;
        blank = false;
        call();
        blank = !showMap;
        showMap ? view.Tool<PanelNews>().Tell() : view.Tool<PanelNews>().Hold();
        // The same note is kept once per run, however many files cause it. This comes before the
        // check of the error text, so the notes stay even when that throws.
        for (const DString& note : errors.notes)
            if (std::ranges::find(notes_, note) == notes_.end()) notes_.push_back(note);
        // A command that only reports its error, without throwing, fails here too; the exception
        // reaches the script through ScriptThread.
        Verifica(!errors.text.strlen(), errors.text);
    });
}

// Gives a handle only when the work returns an element that the view knows, otherwise null. A
// script error passes unchanged; any other exception becomes one that names the command, such as
// "command=12".
HandlePtr TVarnoScript::AsCommand(int id, const std::function<TElementoGPS*()>& work) {
    HandlePtr made;
    OnMainThread([&] {
        try {
            if (TElementoGPS* element = work(); element && view.Verifica_Objeto(element))
                made = Handle(*element);
        } catch (const TXErrorScript&) {
            throw;
        } catch (...) {
            throw TXErrorScript{DString("VarnoScript: Exception in VarnoGPS Engine, command=") << id};
        }
    });
    return made;
}

HandlePtr TVarnoScript::EjecutaComandaPpal(int id, const DString& param, const ElementHandle* target) {
    return AsCommand(id, [&] {
        constexpr intptr_t kLowestAddress = 4096;  // below it, a command only says that it was done
        TElementoGPS* const element = target ? &Element(*target) : nullptr;
        const bool open = element && view.Verifica_Objeto(element);
        view.Tool<PanelNews>().Tell();  // it may be for a panel
        if (open) view.SetObjetoSeleccionado(element, -1, true);
        // There are three ways. A target that isn't in the view gets the command directly. One
        // that is in it has been selected above, and the command goes to the main window, as it
        // does without a target. Where there is no main window, the view takes it.
        const intptr_t answer = element && !open ? view.Ejecuta_Comanda_Obj(id, element, false, param)
                                : MainWindow     ? MainWindow->Ejecuta_Comanda(id, param)
                                                 : view.Ejecuta_Comanda_ObjD(id, param);
        // An answer of 1 gives null, for instance. From 4096 on it is taken for an element, which
        // AsCommand then checks against the view.
        return answer < kLowestAddress ? nullptr : reinterpret_cast<TElementoGPS*>(answer);
    });
}

// ---- Objects

HandlePtr TVarnoScript::Handle(TElementoGPS& element, const ElementHandle* parent) {
    Hold();
    auto handle = std::make_shared<ElementHandle>();
    const auto* track = element.Tipo() == OBJ_TrackPoint ? dynamic_cast<TVolGPS*>(element.padre) : nullptr;
    // A track point is kept as its track's number and its index: the point at index 12 of track 40
    // becomes number 40, point 12. Element looks it up in the same way.
    if (track) handle->point = track->Indice_Subobjeto(&element);
    handle->number = NumberOfElement(track ? element.padre : &element);
    // Carries the script's own outermost element along, however deep the nesting. It stays alive
    // as long as this handle, and Element can tell that the part needn't be in the view.
    if (parent) handle->within = parent->own ? parent->own : parent->within;
    return handle;
}

HandlePtr TVarnoScript::PointHandle(const ElementHandle& track, int index) {
    const HandlePtr handle = Handle(Element(track), &track);
    // The index isn't checked here but in Element, when the point is used.
    handle->point = index;
    return handle;
}

// Takes over an element that has no parent. Its last hold may end on the script's thread; then the
// deleter posts a call that carries the element, so that it goes on the main thread. When already
// there, `last` deletes it on return.
HandlePtr TVarnoScript::Adopt(std::unique_ptr<TElementoGPS> parentless) {
    const auto deleteOnMainThread = [&view = view](TElementoGPS* element) {
        std::shared_ptr<TElementoGPS> last(element);
        if (!TThreadZKV::InMainThreadNow()) view.Post([last = std::move(last)] {});
    };
    return OwnHandle({parentless.release(), deleteOnMainThread});
}

TElementoGPS& TVarnoScript::Element(const ElementHandle& handle) {
    // Plain script values are seen by no other thread, so they are reached without holding the
    // main thread. This keeps work on texts and numbers quick.
    if (handle.own && handle.own->Tipo() == OBJ_Other) return *handle.own;
    Hold();
    if (handle.own) return *handle.own;
    TElementoGPS* const element = NumberedElement(handle.number);
    // What the user has removed lives on in the undo store, without a parent.
    Verifica(element && (handle.within || element->GetMain() == &view), kNoObject);
    if (handle.point < 0) return *element;
    PointBlock& points = static_cast<TVolGPS*>(element)->puntos;
    Verifica(points.Existe(handle.point), kNoObject);
    return points[handle.point];
}

HandlePtr TVarnoScript::GetAsObject(const TTokenCS& value) {
    Verifica(value.kind == TK_Reference, kNoObject);
    Verifica(bool(value.object), kInternal);
    // Relies on every object in a token being an ElementHandle; the cast doesn't check it.
    return std::static_pointer_cast<ElementHandle>(value.object);
}

TPuntoCoord TVarnoScript::GetAsCoord(const TTokenCS& value) {
    if (value.kind == TK_Reference && !value.object) return WrittenCoordinate(value);
    const auto* variable = dynamic_cast<TVarVarno*>(GetAsObject(value)->own.get());
    Verifica(variable && variable->type == TVarVarno::Coordinate, kWrongCoordinate);
    return variable->coord;
}

const TProyeccion& TVarnoScript::Projection() const {
    Verifica(projection.has_value(), kNoProjection);
    return *projection;
}

// The children are listed anew when the parent or the turn differs from last time, so a loop over
// them by index doesn't gather them at each step. A script's own values are listed each time,
// because Changed doesn't report them. The span points into `children_` and lasts until the next
// new list.
std::span<TElementoGPS* const> TVarnoScript::Children(TElementoGPS& element) {
    if (children_.parent != &element || children_.turn != thread_->Turn() || element.Tipo() == OBJ_Other) {
        constexpr int kRoom = 100;
        VectorP<TElementoGPS> found(kRoom, kRoom, false);
        element.ObtenHijos_Adv(found, nullptr);
        children_ = {&element, thread_->Turn(), {}};
        for (TElementoGPS& child : found) children_.list.push_back(&child);
    }
    return children_.list;
}

// Notes a change at once or for later. Tracks wait for Update, so that setting 1000 points of one
// track in a row queues a single handle and the figures are worked out once. Everything else is
// told immediately.
void TVarnoScript::Changed(TElementoGPS& element) {
    if (element.Tipo() == OBJ_Other) return;
    changed_ = true;
    if (children_.parent == &element) children_.parent = nullptr;
    TElementoGPS* const track = element.Tipo() == OBJ_TrackPoint ? element.padre : &element;
    if (!track || track->Tipo() != OBJ_Track) return element.TeModifique();
    if (changedTracks_.empty() || changedTracks_.back()->number != NumberOfElement(track))
        changedTracks_.push_back(Handle(*track));
}

void TVarnoScript::Update() {
    if (changedTracks_.empty()) return;
    Hold();
    std::set<ElementNumber> tracks;
    // The queue is compared only with its last entry, so changing tracks A, B and A leaves three
    // handles; the set makes two of them. A track that is gone by now is passed over.
    for (const HandlePtr& handle : std::exchange(changedTracks_, {})) tracks.insert(handle->number);
    for (const ElementNumber number : tracks)
        if (TElementoGPS* track = NumberedElement(number)) track->TeModifique();
}

// ---- Names

const TVarnoScript::Variable& TVarnoScript::Busca_Objeto(std::string_view name) {
    // The two fixed names are looked at before the variables, so they win over a variable of the
    // same name. Their handles are made at first use and kept.
    if (name == "VarnoGPS") return program_.handle ? program_ : program_ = {Handle(view)};
    if (name == "Monitor")
        return monitorObject_.handle ? monitorObject_
                                     : monitorObject_ = {OwnHandle(std::make_shared<TMonitorElemScript>())};
    const auto found = variables_.find(name);
    if (found == variables_.end()) ThrowNaming(kUnknownVariable, name);
    return found->second;
}

// The token is taken by value, since resolving writes over it.
HandlePtr TVarnoScript::ObjectNamed(TTokenCS first, bool values) {
    Interpreta_Word_Var(first, values);
    return GetAsObject(first);
}

// Replaces a word by what it stands for. For "a.b.c" it finds the object of "a" and reads the
// property {b, c} from it. With `values`, a text or number variable yields its content; without,
// it yields its handle, which a method needs in order to change the variable itself.
void TVarnoScript::Interpreta_Word_Var(TTokenCS& token, bool values) {
    if (token.kind == TK_DottedWord) {
        const HandlePtr object = ObjectNamed(token[0], true);
        token = Lee_Propiedad_Obj(Element(*object), Names(token.children).subspan(1));
    }
    if (token.kind != TK_Word) return;
    if (token.text.View() == "TBroadcast") return void(token.kind = TK_String);
    const Variable& found = Busca_Objeto(token.text.View());
    token.variable = values ? found.value : nullptr;
    if (token.variable && found.value->type == TVarVarno::Text)
        token.SetAsString(found.value->text);
    else if (token.variable && found.value->type == TVarVarno::Number)
        token.SetAsDouble(found.value->number);
    else
        token.SetAsPointer(found.handle);
}

// Objects are shared: after the assignment both names hold the same one. Texts and numbers are
// copied, and a written coordinate becomes a new coordinate object.
void TVarnoScript::Crea_Variable(std::string_view name, const TTokenCS& value) {
    Verifica(value.kind != TK_Block, "{} Not admitted in assign.");
    Verifica(value.kind == TK_Reference || value.kind == TK_String || value.kind == TK_Number,
             "Value not accepted in assign.");
    const HandlePtr object = value.object                 ? GetAsObject(value)
                             : value.kind == TK_Reference ? NewCoordinate(WrittenCoordinate(value))
                                                          : nullptr;
    auto place = variables_.find(name);
    if (place == variables_.end()) place = variables_.emplace(name, Variable()).first;
    Variable& variable = place->second;
    if (object) return void(variable = {object, dynamic_cast<TVarVarno*>(object->own.get())});

    // A text or number that nobody else holds is written over.
    if (!variable.value || variable.handle.use_count() > 1 || variable.value->type > TVarVarno::Number) {
        // Reached for a new variable too, and for one that held an element, a coordinate (3) or a
        // rectangle (5), whose types lie above Number (2).
        const auto fresh = std::make_shared<TVarVarno>(TVarVarno::Text);
        variable = {OwnHandle(fresh), fresh.get()};
    }
    const bool number = value.kind == TK_Number;
    variable.value->type = number ? TVarVarno::Number : TVarVarno::Text;
    // Both fields are set, so that a variable that was a number keeps no old number as a text, and
    // the other way round.
    variable.value->number = number ? value.number : 0;
    variable.value->text = number ? ScriptText() : value.text;
}

void TVarnoScript::Ejecuta_Asignacion3(const TTokenCS& target, const TTokenCS& given, TTokenCS& result) {
    Verifica(target.kind == TK_Word || target.kind == TK_DottedWord, kInternal);
    TTokenCS looked;
    const bool named = given.kind == TK_Word || given.kind == TK_DottedWord;
    // `given` can't be written to, so a copy of it is resolved.
    if (named) Interpreta_Word_Var(looked = given, true);
    const TTokenCS& value = named ? looked : given;

    if (target.kind == TK_Word) {
        Crea_Variable(target.text.View(), value);
    } else if (IsWord(target[0], "VarnoGPS") && IsWord(target[1], "Config")) {
        return Modifica_Config(Names(target.children).subspan(2), value);
    } else {
        const HandlePtr object = ObjectNamed(target[0], true);
        Modifica_Propiedad_Obj(Element(*object), Names(target.children).subspan(1), value);
    }
    result.kind = TK_Raw;
}

void TVarnoScript::Ejecuta_Funcion3(const TTokenCS& name, TTokenCS& arguments, TTokenCS& result) {
    Verifica(name.kind == TK_DottedWord, "Alone Functions not allowed");
    // The arguments are resolved before the function is looked for, so an unknown variable among
    // them is reported first.
    for (TTokenCS& argument : arguments.children) Interpreta_Word_Var(argument, true);
    TParametrosFunc call{*this, name[1].text.View(), arguments, result, nullptr};
    if (IsWord(name[0], "VarnoGPS")) return Ejecuta_Funcion_VarnoGPS(call);
    if (IsWord(name[0], "VarnoScript")) return Ejecuta_Funcion_VarnoScript(call);
    if (IsWord(name[0], "Monitor")) return Ejecuta_Funcion_Monitor(call);
    // Asks for the handle, not the value: with a text variable, `true` would give a plain text, in
    // which GetAsObject finds no object.
    call.self = ObjectNamed(name[0], false);
    Ejecuta_Funcion_Objeto(call);
}
