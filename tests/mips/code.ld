/* Behind the game's own memory, where none of its routines lies: all code, then all data. */
SECTIONS
{
    . = 0x80C00000;
    .text : { *(.text .text.*) }
    .data : { *(.rodata .rodata.* .data .data.* .sdata .sdata.*) }
    .bss : { *(.bss .bss.* .sbss .sbss.* COMMON) }
    /DISCARD/ : { *(.MIPS.abiflags .reginfo .pdr .gnu.attributes .comment .note*) }
}
