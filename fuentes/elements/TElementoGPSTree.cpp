// An element among its ancestors and siblings: names, order, selection.
#include <algorithm>
#include <atomic>
#include <vector>

#include "commands/Commands.h"
#include "elements/SignatureQuestion.h"
#include "elements/TElementoGPS.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"

TElementoGPS* TElementoGPS::GetPadreTipo(TTipoObjetoGPS tipo) {
    for (TElementoGPS* e = this; e;) {
        if (e->bits.tipo == uint8_t(tipo)) return e;
        TElementoGPS* arriba = e->GetPadre();
        if (arriba == e) break;
        e = arriba;
    }
    return nullptr;
}

TElementoGPS* TElementoGPS::GetMain() {
    TElementoGPS* e = this;
    while (e->padre) e = e->padre;
    return e;
}

// The children of the element's parent; where this one stands, or -1.
static int Hermanos(TElementoGPS* e, VectorP<TElementoGPS>& lista) {
    TElementoGPS* arriba = e->GetPadre();
    if (!arriba) return -1;
    arriba->ObtenHijos_Adv(lista, nullptr);
    return lista.Busca_Numero(e);
}

bool TElementoGPS::Siguientes_Info(DString& texto, bool& hay_anterior, bool& hay_siguiente) {
    VectorP<TElementoGPS> lista(100, 100, false);
    const int i = Hermanos(this, lista), n = lista.Numero();
    if (i < 0 || n < 2) return false;
    texto << i + 1 << "/" << n;
    hay_anterior = i > 0;
    hay_siguiente = i < n - 1;
    return true;
}

TElementoGPS* TElementoGPS::Siguiente_Elem(int paso) {
    if (paso != 1 && paso != -1) return nullptr;
    VectorP<TElementoGPS> lista(100, 100, false);
    int i = Hermanos(this, lista) + paso;
    const int n = lista.Numero();
    if (!lista.Existe(i)) i = i == -1 ? n - 1 : i == n ? 0 : -1;
    return lista.Existe(i) ? &lista[i] : nullptr;
}

bool TElementoGPS::ChangeParent(TElementoGPS& nuevo) {
    TElementoGPS* viejo = GetPadre();
    if (!viejo) return false;
    TParamsInsertaHijo fin, antes{.pos = viejo->Indice_Subobjeto(this)};
    if (!viejo->Saca_Hijo(*this)) return false;
    DString error;
    if (nuevo.Inserta_Hijo(*this, fin, error)) return true;
    viejo->Inserta_Hijo(*this, antes, error);
    return false;
}

bool TElementoGPS::SetNewNameAutoNumeric(const TStringNomFitx& patron) {
    static std::atomic<int> numero = 1;  // of all elements
    const size_t sitio = patron.Vista().rfind("%d");
    if (sitio == std::string_view::npos) return false;
    TStringNomFitx nuevo;
    do {
        nuevo = patron.SubString(0, int(sitio));
        nuevo.Texto() << numero++ << patron.c_str() + sitio + 2;
    } while (TFitxUtils::Verifica_Existencia_Archivo(nuevo));
    nombre = nuevo;
    return true;
}

bool TElementoGPS::Obten_Estado_Boton(int comanda, int& estado, int&, bool& activo, bool&) {
    if (comanda == CMD_Rename)  // rename
        activo = !bits.protegido && !bits.save_prohibido;
    else if (comanda == CMD_DeleteFromDisk)  // delete the file
        activo = !bits.save_prohibido && IsFile();
    else
        return false;
    estado = 0;
    return true;
}

bool AskToLoseSignature(const TElementoGPS& file) {
    // "The file is signed, and a change makes the..."
    const DString pregunta = file.nombre.nom_fitx_ext() << ": " << PtrIdiomaDef->Vuelos[124];
    return ElemsIO.MessageBoxIO(pregunta, PtrIdiomaDef->ProgramName(), MB_YesNo) == ANSWER_Yes;
}

// The program's own signature survives most edits; `alsoOwn` is for those that it doesn't.
bool TElementoGPS::Pregunta_Firma_Editable(bool alsoOwn) {
    if (EsSoloLectura()) return false;
    enum { Unsigned, OwnSignature };
    enum { RenewOwn = 1, DropAny = 2 };
    const int firma = Tipo_Firma();
    if (firma == Unsigned || (firma == OwnSignature && !alsoOwn)) return true;
    if (!AskToLoseSignature(*this)) return false;
    Cancela_Firma(alsoOwn ? RenewOwn : DropAny);
    return true;
}

static void Ordena(VectorP<TElementoGPS>& lista, int primero, int ultimo, bool visibles_antes) {
    struct Clave {
        TElementoGPS* e;
        bool detras;
        DString nombre;
    };
    primero = std::max(primero, 0);
    if (ultimo < 0 || ultimo >= lista.Numero()) ultimo = lista.Numero() - 1;
    if (primero >= ultimo) return;
    std::vector<Clave> claves;
    claves.reserve(size_t(ultimo - primero + 1));
    for (int i = primero; i <= ultimo; i++) {
        if (!lista.Existe(i)) continue;
        TElementoGPS& e = lista[i];
        claves.push_back({&e, visibles_antes && !e.bits.visible, e.StrForComparations()});
        claves.back().nombre.A_Mayusculas();
    }
    std::stable_sort(claves.begin(), claves.end(), [](const Clave& a, const Clave& b) {
        return a.detras != b.detras ? b.detras : a.nombre.Vista() < b.nombre.Vista();
    });
    size_t k = 0;
    for (int i = primero; i <= ultimo; i++) {
        if (!lista.Existe(i)) continue;
        lista.Elimina_sinDesp_sinDelete(i);
        lista.Anyade(claves[k++].e, i);
    }
}

void TElementoGPS::Ordena_Por_Nombre(VectorP<TElementoGPS>& lista, int primero, int ultimo) {
    Ordena(lista, primero, ultimo, false);
}

void TElementoGPS::Ordena_Por_Visible_Nombre(VectorP<TElementoGPS>& lista, int primero, int ultimo) {
    Ordena(lista, primero, ultimo, true);
}

bool TTElementoGPS_Sels::Indice::Contiene(const VectorP<TElementoGPS>* lista, const TElementoGPS* e) {
    if (lista != de || lista->Numero() != numero) {
        de = lista;
        numero = lista->Numero();
        elems.clear();
        for (const TElementoGPS& uno : *lista) elems.insert(&uno);
    }
    return elems.contains(e);
}

int TTElementoGPS_Sels::GetSelMask(const TElementoGPS* e, int indice) const {
    int mascara = (e == sel ? 1 : 0) | (e == sel2 ? 2 : 0);
    if (indice >= 0 && indice_sub == indice && sel && e && e->padre == sel) mascara |= 1;
    if (multi && !(mascara & 1) && multi->Numero() >= 2 && indice_multi_.Contiene(multi, e)) mascara |= 1;
    if (marcados && marcados->Numero() > 0 && indice_marcados_.Contiene(marcados, e)) mascara |= 4;
    return mascara;
}
