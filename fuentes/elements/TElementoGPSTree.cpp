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
#include "files/translations/TIdiomaDef.h"

TElementoGPS* TElementoGPS::GetPadreTipo(TTipoObjetoGPS tipo) {
    for (TElementoGPS* e = this; e;) {
        if (e->bits.tipo == uint8_t(tipo)) return e;
        TElementoGPS* above = e->GetPadre();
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
static int Siblings(TElementoGPS* e, VectorP<TElementoGPS>& lista) {
    TElementoGPS* above = e->GetPadre();
    if (!above) return -1;
    above->ObtenHijos_Adv(lista, nullptr);
    return lista.Busca_Numero(e);
}

bool TElementoGPS::Siguientes_Info(DString& texto, bool& hasPrevious, bool& hasNext) {
    VectorP<TElementoGPS> lista(100, 100, false);
    const int i = Siblings(this, lista), n = lista.Numero();
    if (i < 0 || n < 2) return false;
    texto << i + 1 << "/" << n;
    hasPrevious = i > 0;
    hasNext = i < n - 1;
    return true;
}

TElementoGPS* TElementoGPS::Siguiente_Elem(int paso) {
    if (paso != 1 && paso != -1) return nullptr;
    VectorP<TElementoGPS> lista(100, 100, false);
    int i = Siblings(this, lista) + paso;
    const int n = lista.Numero();
    if (!lista.Existe(i)) i = i == -1 ? n - 1 : i == n ? 0 : -1;
    return lista.Existe(i) ? &lista[i] : nullptr;
}

bool TElementoGPS::ChangeParent(TElementoGPS& nuevo) {
    TElementoGPS* old = GetPadre();
    if (!old) return false;
    TParamsInsertaHijo fin, before{.pos = old->Indice_Subobjeto(this)};
    if (!old->Saca_Hijo(*this)) return false;
    DString error;
    if (nuevo.Inserta_Hijo(*this, fin, error)) return true;
    old->Inserta_Hijo(*this, before, error);
    return false;
}

bool TElementoGPS::SetNewNameAutoNumeric(const TStringNomFitx& patron) {
    const size_t place = patron.View().rfind("%d");
    if (place == std::string_view::npos) return false;
    // One that is open from another folder would look the same. Workers may not look at the others.
    VectorP<TElementoGPS> siblings(100, 100, false);
    const bool seesOthers = padre && TThreadZKV::InMainThreadNow();
    if (seesOthers) Siblings(this, siblings);
    std::unordered_set<std::string> open;
    for (const TElementoGPS& e : siblings)
        if (&e != this) open.emplace(e.nombre.nom_fitx_ext().c_str());

    static std::mutex turn;
    static std::map<std::string, int> last;  // by pattern, for those who can't see the others
    const std::lock_guard guard(turn);
    int& given = last[patron.c_str()];
    TStringNomFitx nuevo;
    int number = seesOthers ? 0 : given;
    do {
        nuevo = patron.SubString(0, int(place));
        nuevo.Texto() << ++number << patron.c_str() + place + 2;
    } while (open.contains(nuevo.nom_fitx_ext().c_str()) || TFitxUtils::Verifica_Existencia_Archivo(nuevo));
    given = std::max(given, number);
    nombre = nuevo;
    return true;
}

bool TElementoGPS::Obten_Estado_Boton(int command, int& estado, int&, bool& activo, bool&) {
    if (command == CMD_Rename)  // rename
        activo = !bits.protegido && !bits.save_prohibido;
    else if (command == CMD_DeleteFromDisk)  // delete the file
        activo = !bits.save_prohibido && IsFile();
    else
        return false;
    estado = 0;
    return true;
}

bool AskToLoseSignature(const TElementoGPS& file) {
    // "The file is signed, and a change makes the..."
    const DString question = file.nombre.nom_fitx_ext() << ": " << PtrIdiomaDef->Vuelos[124];
    return ElemsIO.MessageBoxIO(question, PtrIdiomaDef->ProgramName(), MB_CarefulQuestion) == ANSWER_Yes;
}

// The program's own signature survives most edits; `alsoOwn` is for those that it doesn't.
bool TElementoGPS::Pregunta_Firma_Editable(bool alsoOwn) {
    if (EsSoloLectura()) return false;
    enum { Unsigned, OwnSignature };
    enum { RenewOwn = 1, DropAny = 2 };
    const int signature = Tipo_Firma();
    if (signature == Unsigned || (signature == OwnSignature && !alsoOwn)) return true;
    if (!AskToLoseSignature(*this)) return false;
    Cancela_Firma(alsoOwn ? RenewOwn : DropAny);
    return true;
}

static void Sort(VectorP<TElementoGPS>& lista, int primero, int ultimo, bool visibleFirst) {
    struct Key {
        TElementoGPS* e;
        bool isBehind;
        DString nombre;
    };
    primero = std::max(primero, 0);
    if (ultimo < 0 || ultimo >= lista.Numero()) ultimo = lista.Numero() - 1;
    if (primero >= ultimo) return;
    std::vector<Key> keys;
    keys.reserve(size_t(ultimo - primero + 1));
    for (int i = primero; i <= ultimo; i++) {
        if (!lista.Existe(i)) continue;
        TElementoGPS& e = lista[i];
        keys.push_back({&e, visibleFirst && !e.bits.visible, e.StrForComparations()});
        keys.back().nombre.A_Mayusculas();
    }
    std::stable_sort(keys.begin(), keys.end(), [](const Key& a, const Key& b) {
        return a.isBehind != b.isBehind ? b.isBehind : a.nombre.View() < b.nombre.View();
    });
    size_t k = 0;
    for (int i = primero; i <= ultimo; i++) {
        if (!lista.Existe(i)) continue;
        lista.Elimina_sinDesp_sinDelete(i);
        lista.Anyade(keys[k++].e, i);
    }
}

void TElementoGPS::Ordena_Por_Nombre(VectorP<TElementoGPS>& lista, int primero, int ultimo) {
    Sort(lista, primero, ultimo, false);
}

void TElementoGPS::Ordena_Por_Visible_Nombre(VectorP<TElementoGPS>& lista, int primero, int ultimo) {
    Sort(lista, primero, ultimo, true);
}

bool TTElementoGPS_Sels::Indice::Contiene(const VectorP<TElementoGPS>* lista, const TElementoGPS* e) {
    if (lista != de || lista->Numero() != numero) {
        de = lista;
        numero = lista->Numero();
        elems.clear();
        for (const TElementoGPS& one : *lista) elems.insert(&one);
    }
    return elems.contains(e);
}

int TTElementoGPS_Sels::GetSelMask(const TElementoGPS* e, int indice) const {
    int mask = (e == sel ? 1 : 0) | (e == sel2 ? 2 : 0);
    if (indice >= 0 && indice_sub == indice && sel && e && e->padre == sel) mask |= 1;
    if (multi && !(mask & 1) && multi->Numero() >= 2 && multiIndex_.Contiene(multi, e)) mask |= 1;
    if (marcados && marcados->Numero() > 0 && markedIndex_.Contiene(marcados, e)) mask |= 4;
    return mask;
}

TElementoGPS* FindOpenFile(TElementoGPS* from, const TStringNomFitx& file) {
    for (; from; from = from->padre)
        if (TElementoGPS* open = from->Busca_Elemento_GPS_nom(file)) return open;
    return nullptr;
}
