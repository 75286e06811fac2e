// The nodes of a painted tree, and where they stand.
#include <algorithm>

#include "frames/tree/TTreeViewAdv.h"

#include "vcl/toolkit/DesktopTheme.h"

namespace {

// Before scaling. Used for nodes without a height of their own and for the row that offers more
// children.
constexpr int kRowHeight = 22;

}  // namespace

// Hides the invisible root: the parent of a top row is the root, which has no parent itself, so
// the answer is null.
TTreeNodeAdv* TTreeNodeAdv::iGetParent() const { return parent_ && parent_->parent_ ? parent_ : nullptr; }

void TTreeNodeAdv::iSetText(const DString& text) {
    if (text_ == text) return;
    text_ = text;
    tree_.Invalidate();
}

int TTreeNodeAdv::Indice() const {
    // Not for the root, which has no parent to search.
    const auto& all = parent_->children_;
    return int(std::ranges::find(all, this, &std::unique_ptr<TTreeNodeAdv>::get) - all.begin());
}

TTreeNodeAdv* TTreeNodeAdv::GetPrevVisible() const {
    // A node without a row gives -1, so the loop starts at -2 and never runs. Rows marked `more`
    // are passed over because they carry the parent, not a node of their own.
    for (int i = tree_.FindRow(this) - 1; i >= 0; i--)
        if (!tree_.rows_[size_t(i)].more) return tree_.rows_[size_t(i)].node;
    return nullptr;
}

TTreeNodeAdv* TTreeNodeAdv::GetNextVisible() const {
    const int here = tree_.FindRow(this);
    // Without the test of `here`, a node that has no row would get the first row as its neighbour.
    for (size_t i = size_t(here + 1); here >= 0 && i < tree_.rows_.size(); i++)
        if (!tree_.rows_[i].more) return tree_.rows_[i].node;
    return nullptr;
}

TTreeNodeAdv* TTreeNodeAdv::GetNextChild(const TTreeNodeAdv* child) const {
    const size_t i = size_t(child->Indice()) + 1;
    return i < children_.size() ? children_[i].get() : nullptr;
}

TRectIG TTreeNodeAdv::DisplayRect(int part) const {
    const int i = tree_.FindRow(this);
    // Nodes in a closed branch or beyond the shown pages have no row, and get an empty rectangle.
    if (i < 0) return {};
    const TTreeViewAdv::RowPlaces places = tree_.PlacesOf(tree_.rows_[size_t(i)]);
    return part == Texto ? places.texto : places.fila;
}

void TTreeNodeAdv::Set_Check(int state) {
    check_ = state;
    // The plain node is made on demand, so check_ holds the state and Plain() copies it later.
    if (plain_) plain_->StateIndex = state;
    tree_.Invalidate();
}

TTreeNode& TTreeNodeAdv::Plain() {
    if (!plain_) {
        plain_ = std::make_unique<TTreeNode>(*tree_.plain_, nullptr);
        // The way back from plain events: BuscaNodeVCL reads this pointer.
        plain_->Data = this;
        plain_->StateIndex = check_;
    }
    return *plain_;
}

void TTreeNodeAdv::Expand(bool open) {
    // hasChildren lets a node open whose children don't exist yet; they can be made during
    // eOnExpanding.
    if (open == expanded_ || (open && !hasChildren && children_.empty())) return;
    // Asked before anything changes, so a refusal leaves the node closed. Closing can't be
    // refused.
    if (open && !tree_.TellAbout(eOnExpanding, this)) return;
    expanded_ = open;
    if (!open) {  // what can't be seen isn't selected
        const auto inside = [&](const TTreeNodeAdv* n) {
            while (n && n != this) n = n->parent_;
            return n != nullptr;
        };
        if (std::ranges::any_of(tree_.selection_,
                                [&](const TTreeNodeAdv* n) { return n != this && inside(n); }))
            tree_.iSetSelected(this, true);
    }
    tree_.StartAnimation(*this, !open);
    tree_.Changed();
    tree_.TellAbout(open ? eOnExpanded : eOnCollapsed, this);
}

// ---- Making and deleting

TTreeNodeAdv* TTreeViewAdv::Anyade(TTreeNodeAdv* parent, const DString& text, TElementoGPS* e) {
    if (!parent) parent = root_.get();
    std::unique_ptr<TTreeNodeAdv> n(new TTreeNodeAdv(*this, parent));
    n->element_ = e;
    n->text_ = text;
    n->expanded_ = openByDefault;
    parent->children_.push_back(std::move(n));
    Changed();
    // Stays valid when brothers are added, since a growing vector moves only the unique_ptrs.
    return parent->children_.back().get();
}

void TTreeViewAdv::Vacia(TTreeNodeAdv* parent) {
    if (!parent) parent = root_.get();
    // Must come before the nodes are freed, or the selection and the other kept pointers would
    // dangle.
    for (const auto& n : parent->children_) Forget(*n);
    parent->children_.clear();
    // The next arrangement starts with a single page again.
    parent->shown_ = 0;
    Changed();
}

void TTreeViewAdv::Forget(const TTreeNodeAdv& n) {
    for (const auto& child : n.children_) Forget(*child);
    std::erase(selection_, &n);
    // Has to precede the loop, which sets above_ to null.
    if (above_ == &n && box_) box_->UnsetToolTip();  // it may name the row
    for (TTreeNodeAdv** p : {&focused_, &anchor_, &above_, &onRelease_, &clicked_, &toEdit_, &edited_,
                             &pressedButton_, &animated_})
        if (*p == &n) *p = nullptr;
}

TTreeNodeAdv* TTreeViewAdv::BuscaNodeVCL(const TTreeNode* plain) const {
    return plain ? static_cast<TTreeNodeAdv*>(plain->Data) : nullptr;
}

// ---- Rows

void TTreeViewAdv::Changed() {
    // Only marks the rows as outdated; PlaceParts arranges them when next needed, so adding many
    // nodes costs one pass.
    arranged_ = false;
    Invalidate();
}

void TTreeViewAdv::PlaceParts() {
    // The flag is set before the work, so a callback that asks for rows meanwhile doesn't start a
    // second pass.
    if (std::exchange(arranged_, true)) return;
    rows_.clear();
    height_ = 0;
    ArrangeChildren(*root_, 0, height_);
    KeepHeldRow();
}

void TTreeViewAdv::ArrangeChildren(TTreeNodeAdv& n, int level, int& y) {
    const int total = int(n.children_.size());
    n.shown_ = std::max(n.shown_, page);
    for (int i = 0; i < std::min(total, n.shown_); i++) {
        TTreeNodeAdv& child = *n.children_[size_t(i)];
        // Cleared before the call, so each node is described once, and only when it gets a row.
        if (std::exchange(child.toDescribe, false) && OnDescribe) OnDescribe(child);
        int height = OnGetItemHeight ? OnGetItemHeight(child) : -1;
        height = ScaledForText(height < 0 ? kRowHeight : height);
        rows_.push_back({&child, y, height, level, false});
        y += height;
        if (Abierto(child)) ArrangeChildren(child, level + 1, y);
    }
    if (total <= n.shown_) return;
    // Stands for the children not shown, and carries their parent. With pages of 100 and 250
    // children, 100 rows are followed by this one.
    rows_.push_back({&n, y, ScaledForText(kRowHeight), level, true});
    y += ScaledForText(kRowHeight);
}

int TTreeViewAdv::FindRow(const TTreeNodeAdv* n) {
    PlaceParts();
    for (size_t i = 0; i < rows_.size(); i++)
        if (rows_[i].node == n && !rows_[i].more) return int(i);
    return -1;
}

int TTreeViewAdv::RowAt(int y) {
    PlaceParts();
    const int here = y + scroll_;
    // Rows are sorted by y, so the one before the first that starts later contains the point. With
    // rows at 0, 22 and 44, a point at 30 finds row 2 and gives 1.
    const auto after = std::ranges::upper_bound(rows_, here, {}, &TreeRow::y);
    if (here < 0 || after == rows_.begin() || here >= height_) return -1;
    return int(after - rows_.begin()) - 1;
}

TTreeNodeAdv* TTreeViewAdv::GetNodeAt(int, int y) {
    const int i = RowAt(y);
    return i < 0 || rows_[size_t(i)].more ? nullptr : rows_[size_t(i)].node;
}

TTreeNodeAdv* TTreeViewAdv::iGetTopItemA() {
    const int i = RowAt(0);
    return i < 0 ? nullptr : rows_[size_t(i)].node;
}

void TTreeViewAdv::iSetTopItemA(TTreeNodeAdv* n) {
    if (const int i = FindRow(n); i >= 0) Desplaza(rows_[size_t(i)].y);
}

void TTreeViewAdv::Reveal(TTreeNodeAdv* n) {
    if (!n) return;
    for (TTreeNodeAdv* p = n->iGetParent(); p; p = p->iGetParent()) p->Expand();
    for (TTreeNodeAdv* p = n; p->parent_; p = p->parent_)
        if (const int i = p->Indice(); i >= p->parent_->shown_ && p->parent_->shown_ > 0) {
            // Rounds up to whole pages: with pages of 100, child 250 needs (250 / 100 + 1) * 100 =
            // 300.
            p->parent_->shown_ = (i / page + 1) * page;
            arranged_ = false;
        }
    const int i = FindRow(n);
    // The node can still lack a row, for instance if a parent refused to open.
    if (i < 0 || !box_) return;
    const TreeRow& f = rows_[size_t(i)];
    const int viewHeight = box_->GetClientSize().y;
    // Scrolls no further than needed. A row at 500, 22 high, in a window of 300 scrolls to 222,
    // which puts it at the lower edge.
    if (f.y < scroll_)
        Desplaza(f.y);
    else if (f.y + f.alto > scroll_ + viewHeight && viewHeight > f.alto)
        Desplaza(f.y + f.alto - viewHeight);
}
