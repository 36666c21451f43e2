/*
 * Keeps two pools of system memory objects, one of surfaces and one of textures, and lends them
 * out by index. A request takes an idle entry of the same kind or else makes a new one; giving it
 * back marks it idle and notes the time, by which a later trim removes it. An index is a position
 * in a vector, so entries are emptied in place and not moved. Around a device change the objects
 * go while their entries stay, so that indices already lent stay good once the objects are made
 * again.
 */
#include "QzD3D9Pools.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "QzASyncLoad.h"
#include "QzD3D9Device.h"
#include "QzLog.h"
#include "QzMemory.h"
#include "QzSystem.h"

namespace qz {

using namespace win;

namespace {

constexpr size_t mostEntries = 2048;
constexpr int mostOfOneKind = 16;
constexpr int idleMilliseconds = 2000;

// What two requests must share to use the same object. It is filled and unpacked by position
// further down, so a new order of the fields must be carried there too. Surfaces leave the last
// two at their defaults.
struct Kind {
    int width = 0, height = 0;
    D3DFORMAT format{};
    int levels = 1;
    bool isCubeMap = false;
    bool operator==(const Kind&) const = default;
};

template <class Object>
class Pool {
public:
    // Counts the busy entries of the kind on its way to an idle one. With sixteen in use, the
    // seventeenth request gets -1.
    int Lend(const Kind& kind) {
        int lent = 0;
        for (size_t index = 0; index < entries_.size(); ++index) {
            Slot& entry = entries_[index];
            // An entry has no object between ReleaseObjects and RecreateObjects, and can't be lent
            // then.
            if (!entry || entry->kind != kind || !entry->object) continue;
            if (entry->isBusy) {
                if (++lent == mostOfOneKind) return -1;
                continue;
            }
            entry->isBusy = true;
            ++entry->uses;
            return static_cast<int>(index);
        }
        return Add(kind);
    }

    Object* Get(int index) const { return entries_[index]->object; }

    void TakeBack(int index) {
        // Covers indices that are negative, past the end, emptied or already given back, so giving
        // back twice does not renew the idle time.
        if (index < 0 || index >= std::ssize(entries_) || !entries_[index] || !entries_[index]->isBusy) return;
        entries_[index]->isBusy = false;
        entries_[index]->idleSince = GetMillisecondCount();
    }

    // Without keepBusy the objects in use go as well, and indices lent before must not be passed
    // to Get any more.
    void Clear(bool keepBusy) {
        Remove([&](const Entry& entry) { return !keepBusy || !entry.isBusy; });
    }

    void Trim() {
        if (entries_.empty()) return;
        const int now = GetMillisecondCount();
        // An entry given back at 5000 stays at 6999 and goes at 7000.
        Remove([&](const Entry& entry) {
            return !entry.isBusy && MillisecondsBetween(entry.idleSince, now) >= idleMilliseconds;
        });
    }

    // Kind, use count and busy flag stay, which is all that RecreateObjects needs.
    void ReleaseObjects() {
        for (Slot& entry : entries_) {
            if (entry) entry->object.Reset();
        }
    }

    // An entry whose object can't be made again is dropped even when it is busy. TakeBack then
    // ignores its index.
    void RecreateObjects() {
        Remove([&](Entry& entry) { return !Create(entry); });
    }

private:
    struct Entry {
        Kind kind;
        ComPtr<Object> object{};
        bool isBusy = true;
        unsigned uses = 1;
        int idleSince = 0;  // in milliseconds
    };
    using Slot = std::optional<Entry>;

    bool Create(Entry& entry);  // logs a failure

    // Empties slots where they stand and shortens the vector only at its end. Of four slots,
    // removing 1 and 3 leaves three, the middle one empty, and index 2 still finds its entry.
    template <class Condition>
    void Remove(Condition goes) {
        for (Slot& entry : entries_) {
            if (entry && goes(*entry)) entry.reset();
        }
        while (!entries_.empty() && !entries_.back()) entries_.pop_back();
    }

    // Of a full pool, takes the idle entry out that was used least; of several the last. False when none is idle.
    bool MakeRoom() {
        if (CountEntries() < static_cast<int>(mostEntries)) return true;
        Slot* least = nullptr;
        // Add fills gaps before it lengthens the vector, so a full pool has no empty slot and each
        // can be read without a test.
        for (Slot& entry : entries_) {
            // With 5, 2 and 2 uses, all idle, the third is taken, because equal counts replace the
            // choice.
            if (!entry->isBusy && (!least || entry->uses <= (*least)->uses)) least = &entry;
        }
        if (least) least->reset();
        return least;
    }

    int Add(const Kind& kind) {
        if (!D3D9Dev_Exists() || !MakeRoom()) return -1;
        // The defaults make it busy with one use, so it counts as lent from the start.
        Entry entry{kind};
        if (!Create(entry)) {
            Clear(true);  // the idle ones may hold the memory that is lacking
            if (!Create(entry)) return -1;
        }
        // Searched for after Clear, which may have opened gaps or shortened the vector.
        auto free = std::ranges::find_if(entries_, [](const Slot& slot) { return !slot; });
        if (free == entries_.end()) free = entries_.emplace(free);
        *free = std::move(entry);
        return static_cast<int>(free - entries_.begin());
    }

    int CountEntries() const { return static_cast<int>(std::ranges::count_if(entries_, &Slot::has_value)); }

    std::vector<Slot> entries_;
    bool wasListed_ = false;  // in the log, at the first failure
};

void LogFailure(const char16_t* what, const char16_t* place, HRESULT result, const Kind& kind) {
    const size_t bytes = GetLibMemoryTotalSize();
    AddErrorLogFormatUtf16(
        u"メモリ%sの作成に失敗しました%s  エラーコード:0x%08x SizeX:%d SizeY:%d Format:%d 総メモリ確保数:%d "
        u"総確保メモリサイズ:%dByte(%dKByte)",
        what, place, result, kind.width, kind.height, static_cast<int>(kind.format), GetLibMemoryBlockCount(),
        static_cast<int>(bytes), static_cast<int>(bytes / 1024));
}

// The template has no general Create, so both specialisations must stand before anything that uses
// it.
template <>
bool Pool<IDirect3DSurface9>::Create(Entry& entry) {
    const Kind& kind = entry.kind;
    const HRESULT result = d3d9.device->CreateOffscreenPlainSurface(kind.width, kind.height, kind.format,
                                                                    D3DPOOL_SYSTEMMEM, entry.object.Receive(), nullptr);
    if (!FAILED(result)) return true;
    LogFailure(u"サーフェス", u" PosNo.1", result, kind);
    // The whole pool is listed at its first failure; later ones log a single line, as does the
    // second try in Add.
    if (std::exchange(wasListed_, true)) return false;
    LogFailure(u"サーフェス", u" PosNo.2", result, kind);
    AddLogFormatUtf16(u"非管理テクスチャへのデータ転送用システムメモリ配置サーフェスの数：%d", CountEntries());
    for (int index = 0; index < std::ssize(entries_); ++index) {
        const Slot& other = entries_[index];
        if (!other) continue;
        AddLogFormatUtf16(u"No%d. UseFlag:%d UseCount:%d SizeX:%d SizeY:%d Format:%d", index, other->isBusy,
                          other->uses, other->kind.width, other->kind.height, static_cast<int>(other->kind.format));
    }
    return false;
}

template <>
bool Pool<IDirect3DBaseTexture9>::Create(Entry& entry) {
    const Kind& kind = entry.kind;
    const HRESULT result = D3D9Dev_CreateAnyTexture(kind.isCubeMap, {kind.width, kind.height}, kind.levels,
                                                    D3DUSAGE_DYNAMIC, kind.format, D3DPOOL_SYSTEMMEM, entry.object);
    if (!FAILED(result)) return true;
    LogFailure(kind.isCubeMap ? u"キューブマップテクスチャ" : u"テクスチャ", u"", result, kind);
    // The test for a cube map comes first, so its failure doesn't use up the one listing.
    if (kind.isCubeMap || std::exchange(wasListed_, true)) return false;
    LogFailure(u"テクスチャ", u"", result, kind);
    AddLogFormatUtf16(u"非管理テクスチャへのデータ転送用システムメモリ配置テクスチャの数：%d", CountEntries());
    for (int index = 0; index < std::ssize(entries_); ++index) {
        const Slot& other = entries_[index];
        if (!other) continue;
        const auto& [width, height, format, levels, isCubeMap] = other->kind;
        AddLogFormatUtf16(u"No%d. UseFlag:%d UseCount:%d CubeMap:%d SizeX:%d SizeY:%d MipMapCount:%d Format:%d", index,
                          other->isBusy, other->uses, isCubeMap, width, height, levels, static_cast<int>(format));
    }
    return false;
}

Pool<IDirect3DSurface9> surfaces;
Pool<IDirect3DBaseTexture9> textures;

}  // namespace

int D3D9_GetSysMemSurface(int width, int height, D3DFORMAT format) { return surfaces.Lend({width, height, format}); }

int D3D9_GetSysMemTexture(bool isCubeMap, int width, int height, int levels, D3DFORMAT format) {
    return textures.Lend({width, height, format, levels, isCubeMap});
}

IDirect3DSurface9* D3D9_PooledSurface(int index) { return surfaces.Get(index); }
IDirect3DBaseTexture9* D3D9_PooledTexture(int index) { return textures.Get(index); }

int D3D9_ReleaseSysMemSurface(int index) {
    surfaces.TakeBack(index);
    return 0;
}

int D3D9_ReleaseSysMemTexture(int index) {
    textures.TakeBack(index);
    return 0;
}

int D3D9_ClearSysMemSurfacePool(bool keepBusy) {
    surfaces.Clear(keepBusy);
    return 0;
}

int D3D9_ClearSysMemTexturePool(bool keepBusy) {
    textures.Clear(keepBusy);
    return 0;
}

int D3D9_ReleaseSysMemPools() {
    D3D9_ClearSysMemTexturePool(false);
    return D3D9_ClearSysMemSurfacePool(false);
}

int D3D9_TrimSysMemPools() {
    if (!IsMainThread()) return -1;
    textures.Trim();
    surfaces.Trim();
    return 0;
}

void D3D9_ReleasePooledObjects() {
    textures.ReleaseObjects();
    surfaces.ReleaseObjects();
}

void D3D9_RecreatePooledObjects() {
    textures.RecreateObjects();
    surfaces.RecreateObjects();
}

}  // namespace qz
