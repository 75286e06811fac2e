/*
 * Keeps the list of files under a tree node, some owned by it and others only shown because an
 * element set is their parent. The list object belongs to the derived class and is reached here by
 * reference. A position may be empty, so walks test Existe before At. Whether a file is a set's
 * member is read from its parent, and that decides what emptying, removing and showing do.
 */
#include "document/collections/FileCollection.h"

#include "commands/Commands.h"
#include "document/FileNameIndex.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"

// The derived class's list isn't constructed yet, so the reference may be bound here but not used.
FileCollection::FileCollection(TTipoObjetoGPS kind, TElementoGPS* parent, OwnedOrShownList& files)
    : TElementoGPS(kind, parent), files_(files) {}

// Defined here because deleting names_ needs the complete FileNameIndex. The derived list is
// already gone, so files_ mustn't be touched.
FileCollection::~FileCollection() = default;

void FileCollection::Vacia() {
    files_.DeleteOwned();
    // Backwards, so that a removal shifts no position still to be visited.
    for (int i = Numero(); i-- > 0;)
        if (!files_.Existe(i) || !IsMemberOfSet(files_.At(i))) files_.Elimina_sinDelete(i);
}

void FileCollection::ForEach(const std::function<void(TElementoGPS&)>& visit) const {
    for (int i = 0; i < Numero(); i++)
        if (files_.Existe(i)) visit(files_.At(i));
}

int FileCollection::PositionOfFile(const TStringNomFitx& name) const {
    if (!names_)
        names_ =
            std::make_unique<FileNameIndex>([this](const FileNameIndex::Visitor& visit) { ForEach(visit); },
                                            [this](const TElementoGPS* e) { return Contains(e); });
    return files_.Busca_Numero(names_->Find(name));
}

bool FileCollection::Desplaza_Orden_hijo(TElementoGPS* child, int step) {
    if (!child || child->Tipo() != Tipo_Obj_Hijo()) return true;
    // Only the sign of step counts: -3 at position 2 swaps with position 1.
    const int from = files_.Busca_Numero(child), to = step < 0 ? from - 1 : from + 1;
    if (from < 0 || !step || to < 0 || to >= Numero()) return false;
    files_.Swap(from, to);
    return true;
}

bool FileCollection::Busca_Elemento_GPS(const TElementoGPS& e) const {
    if (&e == this || Contains(&e)) return true;
    for (int i = 0; i < Numero(); i++)
        if (files_.Existe(i) && files_.At(i).Busca_Elemento_GPS(e)) return true;
    return false;
}

bool FileCollection::Saca_Hijo(TElementoGPS& child) {
    if (!files_.EliminaP_sinDelete(&child)) return false;
    if (IsMemberOfSet(child)) child.padre->Saca_Hijo(child);
    return true;
}

void FileCollection::Destroying(TElementoGPS* e) {
    // Without delete, as the element is already being destroyed.
    files_.EliminaP_sinDelete(e);
    TElementoGPS::Destroying(e);
}

int FileCollection::PuedeCopiarCortarPegarBorrar() {
    constexpr int kPaste = 4;
    return kPaste;
}

bool FileCollection::Incre_Extremos(TRectCoord& area) {
    bool any = false;
    // |= doesn't short-circuit, so each shown file widens the area even after one has answered
    // true.
    ForEach([&](TElementoGPS& file) { any |= IsShown(file) && file.Incre_Extremos(area); });
    return any;
}

void FileCollection::Cambia_Datums_Todo(int from, int to) {
    ForEach([&](TElementoGPS& file) { file.Cambia_Datums_Todo(from, to); });
}

size_t FileCollection::MemoriaUsada() {
    size_t total = 0;
    ForEach([&](TElementoGPS& file) { total += file.MemoriaUsada(); });
    return total;
}

bool FileCollection::MemoryField(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    if (field != CAMPO_ElementMemoryInUse) return false;
    value.valor = double(MemoriaUsada());
    value.texto = DString() << static_cast<long long>(value.valor);
    Prepara_String_Campo(field, value, p);
    return true;
}

void FileCollection::AddRecentFiles(TVectorComandas& menu, const char* kindLetter) {
    TVectorComandas recent;
    recent.Anyade_Comanda(CMD_RecentFiles, false, nullptr, kindLetter);
    menu.Anyade_Popup(PtrIdiomaDef->Windows[29], recent);  // "Recent files"
}

bool FileCollection::WantsNoMenu(EFlagsContextMenuElemGPS flags) {
    constexpr unsigned kWithoutCollections = 0x008;
    return flags & kWithoutCollections;
}

bool IsMemberOfSet(const TElementoGPS& e) { return e.padre && e.padre->Tipo() == OBJ_ElementSet; }

// Climbs through nested sets and ends at the first parent that isn't one; the collection's own
// tick isn't consulted.
bool IsShown(const TElementoGPS& file) {
    return file.bits.visible && (!IsMemberOfSet(file) || IsShown(*file.padre));
}
