#pragma once
#include "document/folders/FolderTree.h"

// One scan of a node: reads its folders without a lock on the tree, then gives it its children at once. The
// caller holds the tree's `changing`.
class FolderScan {
public:
    FolderScan(TManagerFiles& node, TMonitorProc* monitor);
    void Run(const std::vector<std::string>& folders);

private:
    using Nodes = TManagerFiles::Nodes;
    using Node = std::unique_ptr<TManagerFiles>;

    bool Stopped() const;
    void NotePrevious(const Nodes& nodes);
    int ScanOne(const std::string& folder);  // answers how many files it took
    bool TakeFile(const TStringNomFitx& path, const FileFacts& facts);
    void TakeFolder(const TStringNomFitx& path, const std::string& parent);
    TTipoObjetoGPS KindOf(const TStringNomFitx& path, const FileFacts& facts,
                          const TManagerFiles* unchanged) const;
    bool TakesRoutesOf(const TStringNomFitx& file) const;
    void ReadSummaries();
    void ReadSummary(TManagerFiles& entry);
    bool LeadsBack(const std::string& resolved, const std::string& parent) const;
    bool HoldsSomething(TManagerFiles& folder);
    TManagerFiles& newSubItem(const TStringNomFitx& path, TManagerFiles::NodeKind kind);
    void Commit(bool byDates);
    void Unpack(Nodes& nodes);
    void AgrupaPorFechas(TManagerFiles& node, int level);
    Node TakeGroup(TManagerFiles& parent, const DString& shown);

    TManagerFiles& node_;
    TManagerFilesMain& root_;
    TManagerFilesMain::Shared& tree_;
    TMonitorProc* const monitor_;
    std::set<std::string> passedOver_;   // resolved folders
    std::vector<std::string> ofRoutes_;  // resolved folders, whose routes aren't listed among tracks
    bool filtered_;                      // tracks are chosen by their categories

    std::unordered_map<std::string_view, TManagerFiles*> previous_;  // by name
    std::vector<TManagerFiles*> found_;
    std::vector<std::pair<TManagerFiles*, FileFacts>> toRead_;
    std::unordered_map<const TManagerFiles*, Node> loose_;  // new nodes; at the end the former ones too
    std::unordered_map<std::string, Node> groups_;          // former date groups, by what they show
};
