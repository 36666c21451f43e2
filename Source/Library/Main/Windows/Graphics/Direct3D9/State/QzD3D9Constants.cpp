/*
 * Keeps a copy of the shader constants in memory and sends the device what is in force. Writers
 * store into their areas; each register's owner decides whose value goes into the bank's `sent`
 * words and from there to the device. A change of the mask chooses the owners again. Because
 * `sent` remembers the values independently of the device, a new device can be filled from it. A
 * set has to be initialised before other use, since its `send` is null until then.
 */
#include "QzD3D9Constants.h"

#include <algorithm>
#include <cstring>

#include "QzD3D9Device.h"
#include "QzD3D9Shaders.h"

namespace qz {

D3D9ShaderConstantSet d3d9Constants;

namespace {

using Bank = D3D9ShaderConstantSet::Bank;

// Below the number of each area, so that in D3D9_SetShaderConstants a register without an owner
// falls to any area that sets it.
constexpr int8_t nobody = -1;
// In the order of D3D9ConstantBank.
constexpr int registerCounts[d3d9ConstantBankCount] = {256, 16, 16, 224, 16, 16};

int CountRegisters(D3D9ConstantBank bank) { return registerCounts[static_cast<int>(bank)]; }

// Subtracting keeps first + count from overflowing: 10 registers from 250 on fail in a bank of
// 256, because only 6 are left. A count of 0 passes.
bool Exist(D3D9ConstantBank bank, int area, int first, int count) {
    return area >= 0 && area < d3d9ConstantAreaCount && first >= 0 && count >= 0 &&
           count <= CountRegisters(bank) - first;
}

// Does nothing while there is no device or no use of shaders. The values are in `sent` by then, so
// D3D9_ResendShaderConstants can deliver them later.
void SendToDevice(D3D9ConstantBank bank, int first, const uint32_t* words, int count) {
    if (!D3D9Dev_Exists() || !D3D9_UsesShaders()) return;
    win::IDirect3DDevice9& device = *d3d9.device;
    const auto* floats = reinterpret_cast<const float*>(words);
    const auto* ints = reinterpret_cast<const int*>(words);
    switch (bank) {
        case D3D9ConstantBank::VertexFloat:
            return void(device.SetVertexShaderConstantF(first, floats, count));
        case D3D9ConstantBank::VertexInt:
            return void(device.SetVertexShaderConstantI(first, ints, count));
        case D3D9ConstantBank::VertexBool:
            return void(device.SetVertexShaderConstantB(first, ints, count));
        case D3D9ConstantBank::PixelFloat:
            return void(device.SetPixelShaderConstantF(first, floats, count));
        case D3D9ConstantBank::PixelInt:
            return void(device.SetPixelShaderConstantI(first, ints, count));
        case D3D9ConstantBank::PixelBool:
            return void(device.SetPixelShaderConstantB(first, ints, count));
    }
}

// Sends a run of registers, each with the value of its owner, or with zeros when it has none.
void D3D9_UploadShaderConstants(D3D9ShaderConstantSet& set, D3D9ConstantBank which, int first, int count) {
    Bank& bank = set.banks[static_cast<int>(which)];
    const int words = D3D9_WordsOfRegister(which);
    for (int index = first; index < first + count; ++index) {
        // Float register 5 begins at word 20, bool register 5 at word 5.
        uint32_t* sent = &bank.sent[index * words];
        if (bank.owners[index] == nobody) {
            std::fill_n(sent, words, 0);
        } else {
            std::copy_n(&bank.areas[bank.owners[index]].values[index * words], words, sent);
        }
    }
    // ChooseOwners also asks for empty runs, which end here.
    if (count > 0) set.send(which, first, &bank.sent[first * words], count);
}

// The highest of the areas in `mask` that has set the register.
int8_t FindOwner(const Bank& bank, int index, unsigned mask) {
    // Goes from the highest area down, so the first hit is the owner.
    for (int8_t area = d3d9ConstantAreaCount - 1; area >= 0; --area) {
        if ((mask >> area & 1) && bank.areas[area].isSet[index]) return area;
    }
    return nobody;
}

// Gives each register the owner that the mask says, and sends the runs of those that got a new one.
void ChooseOwners(D3D9ShaderConstantSet& set, D3D9ConstantBank which) {
    Bank& bank = set.banks[static_cast<int>(which)];
    const int count = CountRegisters(which);
    int runStart = 0;
    for (int index = 0; index < count; ++index) {
        const int8_t old = bank.owners[index];
        bank.owners[index] = FindOwner(bank, index, set.useMask);
        // A register that kept its owner, or has none now, ends the run. If 2 to 4 changed and 5
        // didn't, index 5 sends three registers from 2 on. One that lost its last owner isn't
        // sent, and the device keeps its old value.
        if (bank.owners[index] != old && bank.owners[index] != nobody) continue;
        D3D9_UploadShaderConstants(set, which, runStart, index - runStart);
        runStart = index + 1;
    }
    // A run that reaches the end of the bank has no register after it to send it.
    if (runStart < count) D3D9_UploadShaderConstants(set, which, runStart, count - runStart);
}

}  // namespace

int D3D9_InitShaderConstantSet(D3D9ShaderConstantSet& set) {
    for (Bank& bank : set.banks) {
        bank = {};
        // The default of 0 would make area 0 the owner of registers that nobody has set.
        bank.owners.fill(nobody);
    }
    set.useMask = 0;
    set.send = SendToDevice;
    return 0;
}

int D3D9_SetShaderConstants(D3D9ShaderConstantSet& set, D3D9ConstantBank which, int area, int first, const void* values,
                            int count) {
    if (!Exist(which, area, first, count)) return -1;
    Bank& bank = set.banks[static_cast<int>(which)];
    const int words = D3D9_WordsOfRegister(which);
    // Stored even when the area isn't in force; the values then wait for a mask that includes it.
    // `values` must hold four words for each float or int register and one for each bool.
    std::memcpy(bank.areas[area].values.data() + first * words, values, count * words * sizeof(uint32_t));
    const bool isInForce = set.useMask >> area & 1;
    for (int index = first; index < first + count; ++index) {
        bank.areas[area].isSet[index] = true;
        // A higher owner keeps the register, and the new value stays hidden beneath it.
        if (isInForce && bank.owners[index] < area) bank.owners[index] = static_cast<int8_t>(area);
    }
    // Sends the whole run, and the registers of a higher owner go out again with that owner's
    // values.
    if (isInForce) D3D9_UploadShaderConstants(set, which, first, count);
    return 0;
}

int D3D9_ResetShaderConstants(D3D9ShaderConstantSet& set, D3D9ConstantBank which, int area, int first, int count) {
    if (!Exist(which, area, first, count)) return -1;
    Bank& bank = set.banks[static_cast<int>(which)];
    const unsigned lowerAreas = (1u << area) - 1;
    bool anyHandedOn = false;
    for (int index = first; index < first + count; ++index) {
        // Only the mark goes. The old words stay in the area, but nobody reads them until the
        // register is set again.
        bank.areas[area].isSet[index] = false;
        if (bank.owners[index] != area) continue;
        bank.owners[index] = FindOwner(bank, index, lowerAreas);
        anyHandedOn |= bank.owners[index] != nobody;
    }
    // Nothing is sent when no register found a new owner. Otherwise the whole run goes, with zeros
    // for those in it that have none.
    if (anyHandedOn) D3D9_UploadShaderConstants(set, which, first, count);
    return 0;
}

int D3D9_SetShaderConstantUseMask(D3D9ShaderConstantSet& set, unsigned mask) {
    if (!D3D9Dev_Exists()) return -1;
    // Setting and resetting keep the owners up to date under an unchanged mask, so there is
    // nothing to choose again.
    if (mask == set.useMask) return 0;
    set.useMask = mask;
    for (int bank = 0; bank < d3d9ConstantBankCount; ++bank) ChooseOwners(set, static_cast<D3D9ConstantBank>(bank));
    return 0;
}

void D3D9_ResendShaderConstants(D3D9ShaderConstantSet& set) {
    for (int bank = 0; bank < d3d9ConstantBankCount; ++bank) {
        // Whole banks go out, including the zeros of registers that were never sent.
        set.send(static_cast<D3D9ConstantBank>(bank), 0, set.banks[bank].sent.data(), registerCounts[bank]);
    }
}

}  // namespace qz
