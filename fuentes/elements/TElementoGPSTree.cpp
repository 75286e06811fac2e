// An element among its ancestors and siblings: names, order, selection.
#include <algorithm>
#include <map>
#include <mutex>
#include <string>
#include <unordered_set>
#include <vector>

#include "base/CarefulQuestion.h"
#include "base/threads/TThreadZKV.h"
#include "commands/Commands.h"
#include "elements/FindOpenFile.h"
#include "elements/SignatureQuestion.h"
#include "elements/TElementoGPS.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/FirstLines.h"
#include "files/translations/TIdiomaDef.h"

// The element itself counts, so one that already has the kind is its own answer. Kinds are
// compared as stored, in eight bits: OBJ_None (-1) becomes 255 and so matches OBJ_Other.
TElementoGPS* TElementoGPS::GetPadreTipo(TTipoObjetoGPS type) {
    for (TElementoGPS* e = this; e;) {
        if (e->bits.tipo == uint8_t(type)) return e;
        TElementoGPS* above = e->GetPadre();
        // An element that names itself as its parent would keep the loop going forever.
        if (above == e) break;
        e = above;
    }
    return nullptr;
}

TElementoGPS* TElementoGPS::GetMain() {
    TElementoGPS* e = this;
    while (e->padre) e = e->padre;
    return e;
}

// The children of the element's parent; where this one stands, or -1.
static int Siblings(TElementoGPS* e, VectorP<TElementoGPS>& list) {
    TElementoGPS* above = e->GetPadre();
    // Without a parent the list stays as the caller gave it.
    if (!above) return -1;
    above->ObtenHijos_Adv(list, nullptr);
    return list.Busca_Numero(e);
}

bool TElementoGPS::Siguientes_Info(DString& text, bool& hasPrevious, bool& hasNext) {
    VectorP<TElementoGPS> list(100, 100, false);
    const int i = Siblings(this, list), n = list.Numero();
    if (i < 0 || n < 2) return false;
    // Positions are shown from 1: index 2 among five gives "3/5". The text and both flags are
    // written only when the answer is true.
    text << i + 1 << "/" << n;
    hasPrevious = i > 0;
    hasNext = i < n - 1;
    return true;
}

TElementoGPS* TElementoGPS::Siguiente_Elem(int step) {
    if (step != 1 && step != -1) return nullptr;
    VectorP<TElementoGPS> list(100, 100, false);
    int i = Siblings(this, list) + step;
    const int n = list.Numero();
    // Steps past an end wrap around: among four, -1 becomes 3 and 4 becomes 0, so an only child
    // gets itself. With no parent the list is empty and the result null.
    if (!list.Existe(i)) i = i == -1 ? n - 1 : i == n ? 0 : -1;
    return list.Existe(i) ? &list[i] : nullptr;
}

bool TElementoGPS::ChangeParent(TElementoGPS& fresh) {
    TElementoGPS* old = GetPadre();
    if (!old) return false;
    // The old position must be taken before Saca_Hijo, as it is needed to put the element back
    // where it was if the new parent refuses it.
    TParamsInsertaHijo end, before{.pos = old->Indice_Subobjeto(this)};
    if (!old->Saca_Hijo(*this)) return false;
    DString error;
    if (fresh.Inserta_Hijo(*this, end, error)) return true;
    old->Inserta_Hijo(*this, before, error);
    return false;
}

bool TElementoGPS::SetNewNameAutoNumeric(const TStringNomFitx& pattern) {
    // Only the last "%d" is replaced: "Track %d.trk" gives "Track 1.trk", then "Track 2.trk".
    // Without one the name stays as it is.
    const size_t place = pattern.View().rfind("%d");
    if (place == std::string_view::npos) return false;
    // One that is open from another folder would look the same. Workers may not look at the others.
    VectorP<TElementoGPS> siblings(100, 100, false);
    // Off the main thread, or without a parent, the set of open names stays empty and the numbers
    // given before take its place.
    const bool seesOthers = padre && TThreadZKV::InMainThreadNow();
    if (seesOthers) Siblings(this, siblings);
    std::unordered_set<std::string> open;
    for (const TElementoGPS& e : siblings)
        if (&e != this) open.emplace(e.nombre.nom_fitx_ext().c_str());

    static std::mutex turn;
    static std::map<std::string, int> last;  // by pattern, for those who can't see the others
    // Held through the search, so that two threads can't take the same number for one pattern.
    const std::lock_guard guard(turn);
    int& given = last[pattern.c_str()];
    TStringNomFitx fresh;
    // Who sees the siblings starts at 1 and may fill gaps. The others go on after the last number
    // given, since an earlier name may belong to an element that has no file on disk yet.
    int number = seesOthers ? 0 : given;
    do {
        fresh = pattern.SubString(0, int(place));
        fresh.Texto() << ++number << pattern.c_str() + place + 2;
    } while (open.contains(fresh.nom_fitx_ext().c_str()) || TFitxUtils::Verifica_Existencia_Archivo(fresh));
    // A gap filled with 3 must not bring a count of 7 back down, or a worker would be given 4 to 7
    // again.
    given = std::max(given, number);
    nombre = fresh;
    return true;
}

// For other commands the result is false and the outputs are left alone.
bool TElementoGPS::Obten_Estado_Boton(int command, int& state, int&, bool& active, bool&) {
    if (command == CMD_Rename)  // rename
        active = !bits.protegido && !bits.save_prohibido;
    else if (command == CMD_DeleteFromDisk)  // delete the file
        active = !bits.save_prohibido && IsFile();
    else
        return false;
    state = 0;
    return true;
}

// One question covers all the files; any answer but yes counts as a refusal.
bool AskToLoseSignature(const std::vector<const TElementoGPS*>& files) {
    std::vector<DString> names;
    for (const TElementoGPS* file : files) names.push_back(file->nombre.nom_fitx_ext());
    // "The file is signed, and a change makes the..."
    const DString question = FirstLines(names) << ": " << PtrIdiomaDef->Vuelos[124];
    return ElemsIO.MessageBoxIO(question, PtrIdiomaDef->ProgramName(), MB_CarefulQuestion) == ANSWER_Yes;
}

// The program's own signature survives most edits; `alsoOwn` is for those that it doesn't.
bool TElementoGPS::Pregunta_Firma_Editable(bool alsoOwn) {
    if (EsSoloLectura()) return false;
    enum { Unsigned, OwnSignature };
    enum { RenewOwn = 1, DropAny = 2 };
    const int signature = Tipo_Firma();
    // No question for an unsigned file, nor for the own signature unless alsoOwn is set. What
    // remains is put to the user, and the signature is cancelled only after a yes.
    if (signature == Unsigned || (signature == OwnSignature && !alsoOwn)) return true;
    if (!AskToLoseSignature({this})) return false;
    Cancela_Firma(alsoOwn ? RenewOwn : DropAny);
    return true;
}

// Sorts the range from first to last, both included; a negative or too large last means the end of
// the list. Names are fetched and put in capitals once for each element, not at each comparison.
static void Sort(VectorP<TElementoGPS>& list, int first, int last, bool visibleFirst) {
    struct Key {
        TElementoGPS* e;
        bool isBehind;
        DString name;
    };
    first = std::max(first, 0);
    if (last < 0 || last >= list.Numero()) last = list.Numero() - 1;
    if (first >= last) return;
    std::vector<Key> keys;
    keys.reserve(size_t(last - first + 1));
    for (int i = first; i <= last; i++) {
        if (!list.Existe(i)) continue;
        TElementoGPS& e = list[i];
        keys.push_back({&e, visibleFirst && !e.bits.visible, e.StrForComparations()});
        keys.back().name.A_Mayusculas();
    }
    std::stable_sort(keys.begin(), keys.end(), [](const Key& a, const Key& b) {
        // With visibleFirst the hidden ones go behind, whatever their names. The sort is stable,
        // so equal names keep their order.
        return a.isBehind != b.isBehind ? b.isBehind : a.name.View() < b.name.View();
    });
    size_t k = 0;
    for (int i = first; i <= last; i++) {
        if (!list.Existe(i)) continue;
        // Only slots that held an element are refilled, the same ones that gave the keys, so k
        // can't run past them and empty slots stay where they were. The elements must not be
        // deleted here, since the keys still point to them.
        list.Elimina_sinDesp_sinDelete(i);
        list.Anyade(keys[k++].e, i);
    }
}

void TElementoGPS::Ordena_Por_Nombre(VectorP<TElementoGPS>& list, int first, int last) {
    Sort(list, first, last, false);
}

void TElementoGPS::Ordena_Por_Visible_Nombre(VectorP<TElementoGPS>& list, int first, int last) {
    Sort(list, first, last, true);
}

// Keeps a set of the list's elements, so that asking for each one while painting needn't walk the
// list. It is rebuilt when the list or its count differs from last time.
bool TTElementoGPS_Sels::Indice::Contiene(const VectorP<TElementoGPS>* list, const TElementoGPS* e) {
    if (list != de || list->Numero() != numero) {
        de = list;
        numero = list->Numero();
        elems.clear();
        for (const TElementoGPS& one : *list) elems.insert(&one);
    }
    return elems.contains(e);
}

int TTElementoGPS_Sels::GetSelMask(const TElementoGPS* e, int index) const {
    // Bits add up: 1 selected, 2 second selection, 4 marked. An element that is both sel and
    // marked gives 5.
    int mask = (e == sel ? 1 : 0) | (e == sel2 ? 2 : 0);
    // A child also counts as selected when its index is the chosen one within the selected parent.
    if (index >= 0 && indice_sub == index && sel && e && e->padre == sel) mask |= 1;
    if (multi && !(mask & 1) && multi->Numero() >= 2 && multiIndex_.Contiene(multi, e)) mask |= 1;
    if (marcados && marcados->Numero() > 0 && markedIndex_.Contiene(marcados, e)) mask |= 4;
    return mask;
}

// Searches from the given element first and then from each ancestor, so the nearest match wins.
TElementoGPS* FindOpenFile(TElementoGPS* from, const TStringNomFitx& file) {
    for (; from; from = from->padre)
        if (TElementoGPS* open = from->Busca_Elemento_GPS_nom(file)) return open;
    return nullptr;
}
